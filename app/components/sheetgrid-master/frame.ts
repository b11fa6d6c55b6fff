/** The frame around the selected cells, and where cells are on the screen. */
import type { Tabulator } from 'tabulator-tables'
import { keepRoom } from './control.ts'
import type { Block, Spot } from './grid.ts'
import { ROW } from './lines.ts'
import type { Lines } from './lines.ts'

export class Frame {
  private readonly box: HTMLElement
  private readonly observer: ResizeObserver
  private block?: Block
  /** The first line of the marked cells. */
  private line = -1
  /** How far the sheet was scrolled when it was last in sight. */
  private place = { top: 0, left: 0 }
  private height = 0

  /** Hears of scrolling before anything is drawn: to ask after that where things are would take a phone's time. */
  onScroll = () => {}

  /** `linesOf` tells from where to where rows are shown, counted from the top. */
  constructor(
    private readonly holder: HTMLElement,
    private readonly control: Tabulator,
    private readonly lines: Lines,
    private readonly linesOf: (y1: number, y2: number) => [first: number, last: number],
  ) {
    this.holder.insertAdjacentHTML('beforeend', '<i class="sheet-box"></i>')
    this.box = this.holder.querySelector<HTMLElement>('.sheet-box')!
    this.holder.addEventListener('scroll', () => this.scrolled(), { passive: true })
    this.observer = new ResizeObserver(() => this.resized())
    this.observer.observe(this.holder)
  }

  private scrolled() {
    if (this.height) this.place = { top: this.holder.scrollTop, left: this.holder.scrollLeft }
    this.onScroll()
    this.lines.draw()
    this.draw()
  }

  /** A covered page is not laid out, which loses its place. */
  private resized() {
    const { clientHeight } = this.holder
    const before = this.height
    this.height = clientHeight
    if (!clientHeight || clientHeight === before) return
    const { top, left } = this.place
    this.control.redraw()
    keepRoom(this.control)
    this.holder.scrollTo({ top, left })
    // the keyboard has come over the cell that it is for
    if (this.block && clientHeight < before) this.reveal({ x: this.block.x1, y: this.block.y1 })
    this.draw()
    this.lines.draw()
  }

  /** The control goes back to the beginning when it gets another column. */
  async staying(change: () => Promise<unknown>) {
    const { scrollTop, scrollLeft } = this.holder
    await change()
    this.holder.scrollTo(scrollLeft, scrollTop)
  }

  destroy() {
    this.observer.disconnect()
  }

  /** The same cells may have got other rows above them: then those in sight stay where they are. */
  mark(block: Block, isMoved = false) {
    const before = this.line
    const isSeen = before * ROW >= this.place.top && before * ROW < this.place.top + this.height
    this.block = block
    this.draw()
    // the keyboard stays with the sheet: this tells which of its cells is meant
    this.control.element.setAttribute('aria-activedescendant', this.lines.idOf(this.line, block.x1))
    if (isMoved && isSeen && this.line < Infinity) this.holder.scrollTop += (this.line - before) * ROW
  }

  draw() {
    if (!this.block) return
    const { x1, y1, x2, y2 } = this.block
    const { left, width } = this.across(x1, x2)
    // what is held at the side stays where it is, and the frame of other cells goes behind it
    const scrolled = this.place.left
    const edge = scrolled + this.held()
    const isHeld = left === this.numbers()
    const start = isHeld ? scrolled + left : Math.max(left, edge)
    const end = isHeld ? Math.max(left + width, edge) : left + width
    const [first, last] = this.linesOf(y1, y2)
    this.line = first
    Object.assign(this.box.style, {
      display: end > start && first >= 0 && last >= first ? 'block' : 'none',
      transform: `translate(${start}px, ${first * ROW}px)`,
      width: `${end - start}px`,
      height: `${(last - first + 1) * ROW}px`,
    })
  }

  private numbers() {
    return this.control.getColumns()[0]!.getWidth()
  }

  /** How much of the width the row numbers and the first column take, wherever the sheet is. */
  private held() {
    return this.numbers() + (this.control.getColumns()[1]?.getWidth() ?? 0)
  }

  private across(x1: number, x2: number) {
    let [left, width] = [this.numbers(), 0]
    for (const column of this.control.getColumns().slice(1)) {
      const x = Number(column.getField())
      if (x < x1) left += column.getWidth()
      if (x >= x1 && x <= x2) width += column.getWidth()
    }
    return { left, width }
  }

  /** Scrolls as far as a cell needs to be in sight. */
  reveal({ x, y }: Spot) {
    const { holder } = this
    const [line, last] = this.linesOf(y, y)
    if (line !== last) return
    const top = line * ROW
    const { left, width } = this.across(x, x)
    const place = (from: number, start: number, end: number, room: number) =>
      start < from ? start : end > from + room ? end - room : from
    holder.scrollTop = place(holder.scrollTop, top, top + ROW, holder.clientHeight)
    if (left > this.numbers())
      holder.scrollLeft = place(holder.scrollLeft, left - this.held(), left + width, holder.clientWidth)
  }

  /** How many screens of rows lie below those in sight. None are known of a covered page. */
  screensBelow() {
    const { scrollTop, clientHeight } = this.holder
    return clientHeight ? (this.lines.height - scrollTop - clientHeight) / clientHeight : Infinity
  }
}
