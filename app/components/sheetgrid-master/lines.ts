/** Draws the rows of a spreadsheet page as they scroll into sight. All have one height, so that nothing is measured. */
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { fieldOf } from '#app/fields/index.ts'
import { textOf } from '#app/fields/readings.ts'
import { HEAD } from './titles.ts'
import { widthOfText } from './widths.ts'
import type { ShownColumn, Widths } from './widths.ts'

/** Pixels: a row is as high as a fingertip. */
export const ROW = 44
/** Rows are drawn in groups of four: so a phone scrolls more evenly. */
const GROUP = 4
/** Groups that are drawn above those in sight, and as many below. */
const SPARE = 2

/** While the user searches, `place` counts only the rows that are found, and `y` all rows of the sheet. */
interface Content {
  count: () => number
  at: (place: number) => { row: Cells; y: number; refusedColumn?: number }
}

/** The row number and first column, which stay in sight, and the other columns, which scroll sideways. */
type Halves = [HTMLElement, HTMLElement]

interface Line {
  place: number
  row?: Cells
  halves: Halves
  number: HTMLElement
  cells: HTMLElement[]
}

interface Group {
  halves: Halves
  lines: Line[]
}

/** The page of one sheet may cover that of another: their cells need different ids. */
let sheets = 0

export class Lines {
  private readonly name = `sheet-${++sheets}`
  private readonly body: HTMLElement
  /** The first halves of all rows share one element that stays in sight: one for each row would slow a phone down. */
  private readonly allHalves: Halves
  private readonly emptyNote: HTMLElement
  private titles: ShownColumn[] = []
  private readonly drawnGroups = new Map<number, Group>()
  private changedRows = new Set<Cells>()
  private mustRedrawAll = false
  private nextFrame = 0

  constructor(
    private readonly holder: HTMLElement,
    private readonly content: Content,
    private readonly placeholder: () => string,
  ) {
    this.body = this.box('rowgroup', 'sheet-rows')
    this.allHalves = [this.box('presentation', 'sheet-fixed'), this.box('presentation', 'sheet-others')]
    this.emptyNote = this.box('note', 'sheet-nothing')
    this.body.append(...this.allHalves)
    holder.append(this.body, this.emptyNote)
  }

  get height() {
    return this.content.count() * ROW
  }

  applyWidths({ numbers, shown }: Widths) {
    const previousCount = this.titles.length
    const widths = shown.map(({ width }) => `${width}px`)
    this.holder.style.setProperty('--fixed', `${numbers}px ${widths[0] ?? ''}`)
    this.holder.style.setProperty('--others', widths.slice(1).join(' '))
    this.titles = [...shown]
    if (previousCount !== this.titles.length) this.removeGroups(() => true)
  }

  /** Draws these rows anew, or all, with the next frame of the browser: thousands may change at once. */
  refresh(rows?: Cells[]) {
    if (rows) for (const row of rows) this.changedRows.add(row)
    else {
      this.mustRedrawAll = true
      // sets the height at once, so that the sheet can scroll to a new row
      this.body.style.height = `${this.height}px`
      this.emptyNote.hidden = this.height > 0
      this.emptyNote.textContent = this.placeholder()
    }
    this.nextFrame ||= requestAnimationFrame(() => this.redraw())
  }

  private redraw() {
    for (const { lines } of this.drawnGroups.values())
      for (const line of lines) if (this.mustRedrawAll || this.changedRows.has(line.row!)) this.fillLine(line)
    if (this.mustRedrawAll) this.draw()
    this.changedRows.clear()
    this.mustRedrawAll = false
    this.nextFrame = 0
  }

  draw() {
    const { scrollTop, clientHeight } = this.holder
    const height = GROUP * ROW
    const inSight = Math.ceil((clientHeight - HEAD) / height)
    const first = Math.max(0, Math.floor(scrollTop / height) - SPARE)
    const last = Math.min(Math.ceil(this.height / height), first + inSight + 2 * SPARE + 1) - 1
    this.removeGroups((at) => at < first || at > last)
    let below: Group | undefined
    for (let at = last; at >= first; at--) below = this.drawnGroups.get(at) ?? this.addGroup(at, below)
  }

  private removeGroups(isGone: (at: number) => boolean) {
    for (const [at, { halves }] of this.drawnGroups) {
      if (!isGone(at)) continue
      for (const half of halves) half.remove()
      this.drawnGroups.delete(at)
    }
  }

  private addGroup(at: number, below?: Group): Group {
    const lines = Array.from({ length: GROUP }, (_, n) => this.line(at * GROUP + n))
    const halfOf = (side: 0 | 1) => {
      const half = this.box('presentation', 'sheet-group')
      half.style.top = `${at * GROUP * ROW}px`
      half.append(...lines.map(({ halves }) => halves[side]))
      this.allHalves[side].insertBefore(half, below?.halves[side] ?? null)
      return half
    }
    const group: Group = { halves: [halfOf(0), halfOf(1)], lines }
    this.drawnGroups.set(at, group)
    return group
  }

  private line(place: number): Line {
    const number = this.box('rowheader', 'sheet-cell sheet-number')
    const cells = this.titles.map(({ x, column }) => {
      const cell = this.box('gridcell', `sheet-cell${fieldOf(column.type).numeric ? ' is-number' : ''}`)
      cell.dataset.x = String(x)
      cell.id = this.idOf(place, x)
      return cell
    })
    // for screen readers both halves are one row
    const halves: Halves = [this.box('row', 'sheet-line'), this.box('presentation', 'sheet-line')]
    const others = cells.slice(1)
    halves[0].setAttribute('aria-owns', others.map(({ id }) => id).join(' '))
    halves[0].append(number, ...cells.slice(0, 1))
    halves[1].append(...others)
    const line: Line = { place, halves, number, cells }
    this.fillLine(line)
    return line
  }

  idOf(place: number, x: number) {
    return `${this.name}-${place}-${x}`
  }

  private fillLine(line: Line) {
    const { number, cells, halves, place } = line
    const isThere = place < this.content.count()
    for (const half of halves) half.hidden = !isThere
    line.row = undefined
    if (!isThere) return
    const { row, y, refusedColumn } = this.content.at(place)
    line.row = row
    for (const half of halves) half.dataset.y = String(y)
    halves[0].ariaRowIndex = String(y + 1)
    number.textContent = String(y + 1)
    number.classList.toggle('is-refused', refusedColumn !== undefined)
    this.titles.forEach(({ x, column, width }, k) => {
      const cell = cells[k]!
      const text = textOf(row[x], column)
      if (cell.textContent !== text) cell.textContent = text
      // only long texts get the style that cuts them off: on every cell it makes a phone scroll in jerks
      cell.classList.toggle('is-long', widthOfText(text) > width)
      cell.classList.toggle('is-refused', refusedColumn === x)
    })
  }

  private box(role: string, name: string) {
    const element = this.holder.ownerDocument.createElement('div')
    element.role = role
    element.className = name
    return element
  }
}
