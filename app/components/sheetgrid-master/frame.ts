/** Draws the frame around the selected cells of a spreadsheet page, and scrolls to them. */
import type { Block, Spot } from './grid.ts'
import { ROW } from './lines.ts'
import type { Lines } from './lines.ts'
import { HEAD } from './titles.ts'
import type { Widths } from './widths.ts'

export class Frame {
  private readonly box: HTMLElement
  private readonly observer: ResizeObserver
  private block?: Block
  private line = -1
  /** How far the sheet is scrolled. The browser forgets this while another page covers the sheet. */
  private scrolledTo = { top: 0, left: 0 }
  private height = 0

  /** Called on scrolling, before the sheet is drawn, because measuring a page is slow after drawing. */
  onScroll = () => {}

  /** `linesOf` gives the lines where rows stand. While a search hides some rows, row 8 may stand in line 2. */
  constructor(
    private readonly holder: HTMLElement,
    private readonly widths: Widths,
    private readonly lines: Lines,
    private readonly linesOf: (y1: number, y2: number) => [first: number, last: number],
    private readonly onResize: () => void,
  ) {
    this.holder.querySelector('.sheet-rows')!.insertAdjacentHTML('beforeend', '<i class="sheet-box"></i>')
    this.box = this.holder.querySelector<HTMLElement>('.sheet-box')!
    this.holder.addEventListener('scroll', () => this.scrolled(), { passive: true })
    this.observer = new ResizeObserver(() => this.resized())
    this.observer.observe(this.holder)
  }

  private scrolled() {
    if (this.height) this.scrolledTo = { top: this.holder.scrollTop, left: this.holder.scrollLeft }
    this.onScroll()
    this.lines.draw()
    this.draw()
  }

  /** A sheet that another page covers has no size. When the user returns, this scrolls the sheet to where it was. */
  private resized() {
    const previousHeight = this.height
    this.height = Math.max(this.holder.clientHeight - HEAD, 0)
    if (!this.height || this.height === previousHeight) return
    const { top, left } = this.scrolledTo
    this.onResize()
    this.holder.scrollTo({ top, left })
    // the phone's keyboard may have opened over the selected cell
    if (this.block && this.height < previousHeight) this.scrollTo({ x: this.block.x1, y: this.block.y1 })
    this.draw()
    this.lines.draw()
  }

  destroy() {
    this.observer.disconnect()
  }

  /** `isMoved`: rows were inserted above the selected cells. The sheet scrolls along, so that they stay in place. */
  frameCells(block: Block, isMoved = false) {
    const previousLine = this.line
    const isSeen = previousLine * ROW >= this.scrolledTo.top && previousLine * ROW < this.scrolledTo.top + this.height
    this.block = block
    this.draw()
    // while the sheet itself has the focus, this tells screen readers which cell is selected
    this.holder.parentElement!.setAttribute('aria-activedescendant', this.lines.idOf(this.line, block.x1))
    if (isMoved && isSeen && this.line < Infinity) this.holder.scrollTop += (this.line - previousLine) * ROW
  }

  draw() {
    if (!this.block) return
    const { x1, y1, x2, y2 } = this.block
    const { left, width } = this.widths.spanOf(x1, x2)
    // The row numbers and the first column stay in place when the sheet scrolls sideways. They cover a frame below them.
    const { left: hidden } = this.scrolledTo
    const edge = hidden + this.widths.fixedWidth
    const startsInFixedColumn = left === this.widths.numbers
    const start = startsInFixedColumn ? hidden + left : Math.max(left, edge)
    const end = startsInFixedColumn ? Math.max(left + width, edge) : left + width
    const [first, last] = this.linesOf(y1, y2)
    this.line = first
    Object.assign(this.box.style, {
      display: end > start && first >= 0 && last >= first ? 'block' : 'none',
      transform: `translate(${start}px, ${first * ROW}px)`,
      width: `${end - start}px`,
      height: `${(last - first + 1) * ROW}px`,
    })
  }

  scrollTo({ x, y }: Spot) {
    const { holder } = this
    const [line, last] = this.linesOf(y, y)
    if (line !== last) return
    const top = line * ROW
    const { left, width } = this.widths.spanOf(x, x)
    const scrolledFor = (from: number, start: number, end: number, room: number) =>
      start < from ? start : end > from + room ? end - room : from
    holder.scrollTop = scrolledFor(holder.scrollTop, top, top + ROW, this.height)
    const { numbers, fixedWidth } = this.widths
    if (left > numbers)
      holder.scrollLeft = scrolledFor(holder.scrollLeft, left - fixedWidth, left + width, holder.clientWidth)
  }

  toTop() {
    this.holder.scrollTop = 0
  }

  get rowsInSight() {
    return Math.max(Math.floor(this.height / ROW), 1)
  }

  /** How many screens of rows are still below. Infinity while another page covers the sheet. */
  screensBelow() {
    const height = Math.max(this.holder.clientHeight - HEAD, 0)
    return height ? (this.lines.height - this.holder.scrollTop - height) / height : Infinity
  }
}
