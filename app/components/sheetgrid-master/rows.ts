/** Which rows of the sheet are drawn. All are of one height: nothing is measured, and what is drawn already stays. */
import { Renderer } from 'tabulator-tables'

/** A finger hits one row and not its neighbour. */
export const ROW = 44
/** So many rows are drawn above and below those in sight. */
const SPARE = 4

/** What this one uses of the control's own kind, whose types say nothing. */
interface Base {
  elementVertical: HTMLElement
  tableElement: HTMLElement
  table: any
  rows: () => any[]
}

export class EvenRows extends (Renderer as unknown as new (table: unknown) => Base) {
  verticalFillMode = 'fill'
  private drawn: any[] = []

  /** The control's styles ask for the name. */
  static toString() {
    return 'virtual'
  }

  /** From the beginning. */
  renderRows() {
    this.table.rowManager.adjustTableSize(true)
    this.draw()
  }

  clearRows() {
    this.tableElement.replaceChildren()
    Object.assign(this.tableElement.style, { paddingTop: '', paddingBottom: '' })
    this.drawn = []
  }

  /** After a change, in the same place. */
  rerenderRows(change?: () => void) {
    const { elementVertical: holder, table } = this
    const { scrollTop, scrollLeft } = holder
    change?.()
    if (!this.rows().length) {
      this.clearRows()
      return table.rowManager.tableEmpty()
    }
    const stays = holder.scrollTop === scrollTop && holder.scrollLeft === scrollLeft
    this.draw(scrollTop)
    if (stays) return
    holder.scrollTop = scrollTop
    table.rowManager.scrollHorizontal(scrollLeft)
  }

  scrollRows(top: number) {
    this.draw(top)
  }

  visibleRows() {
    return this.drawn
  }

  private draw(top = this.elementVertical.scrollTop) {
    const rows = this.rows()
    const height = this.elementVertical.clientHeight
    const start = Math.max(0, Math.min(top, rows.length * ROW - height))
    const first = Math.max(0, Math.floor(start / ROW) - SPARE)
    this.drawn = rows.slice(first, Math.ceil((start + height) / ROW) + SPARE)
    const elements: HTMLElement[] = this.drawn.map((row) => {
      if (!row.initialized) row.initialize()
      return row.getElement()
    })
    const { children, style } = this.tableElement
    for (const one of [...children]) if (!elements.includes(one as HTMLElement)) one.remove()
    elements.forEach((one, x) => children[x] === one || this.tableElement.insertBefore(one, children[x] ?? null))
    style.paddingTop = `${first * ROW}px`
    style.paddingBottom = `${(rows.length - first - elements.length) * ROW}px`
  }
}
