/** The sheet's rows and columns, and what is shown of them. */
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { Column } from '#model/table.ts'
import { textOf } from '#app/fields/readings.ts'
import './grid.css'
import { Frame } from './frame.ts'
import { inOrder } from './order.ts'
import { Lines } from './lines.ts'
import { Titles } from './titles.ts'
import { Widths } from './widths.ts'

export interface Block {
  x1: number
  y1: number
  x2: number
  y2: number
}

/** A place in the sheet; -1 stands for the row numbers (x) and the titles (y). */
export interface Spot {
  x: number
  y: number
}

export interface GridOptions {
  columns: Column[]
  data: Cells[]
  /** So many rows are shown at least, also empty ones. */
  least: number
  /** Stands in place of rows when a search shows none. */
  placeholder: () => string
  /** Called when rows were inserted, with their place and number. */
  inserted: (at: number, count: number) => void
}

export const isBlank = (row: Cells) => row.every((cell) => cell === '')

export class Grid {
  readonly frame: Frame
  private readonly widths: Widths
  private readonly titles: Titles
  private readonly lines: Lines
  private wanted = '' // the text that the user searches for
  /** While the user searches: the places in the data of the rows that he sees. */
  private found?: number[]
  /** Rows that the search has found stay in sight, whatever the user types there. */
  private seen = new WeakSet<Cells>()

  /** `refused` answers which cell of a row the server or a check has refused; -1 when it is no single one. */
  constructor(
    host: HTMLElement,
    readonly options: GridOptions,
    refused: (row: Cells) => number | undefined,
  ) {
    this.spare()
    host.role = 'grid'
    host.innerHTML = '<div class="sheet-holder" role="presentation"></div>'
    const holder = host.firstElementChild as HTMLElement
    const { columns, data, placeholder } = options
    const count = () => this.found?.length ?? data.length
    const at = (line: number) => {
      const y = this.found?.[line] ?? line
      return { row: data[y]!, y, refused: refused(data[y]!) }
    }
    this.widths = new Widths(host, columns)
    this.titles = new Titles(holder, this.widths, {
      changed: () => this.spread(),
      fit: (one) => {
        this.widths.fitOne(one, data)
        this.spread()
      },
    })
    this.lines = new Lines(holder, { count, at }, placeholder)
    this.frame = new Frame(
      holder,
      this.widths,
      this.lines,
      (y1, y2) => this.linesOf(y1, y2),
      () => {
        this.widths.keepRoom()
        this.spread()
      },
    )
    this.spread()
  }

  private spread() {
    this.lines.spread(this.widths)
    this.draw()
  }

  draw() {
    this.lines.refresh()
    this.frame.draw()
  }

  yOf(row: Cells): number {
    return this.options.data.indexOf(row)
  }

  /** The lines in which these rows are shown; the last comes before the first when a search hides them all. */
  private linesOf(y1: number, y2: number): [first: number, last: number] {
    if (!this.found) return [y1, y2]
    const first = this.found.findIndex((y) => y >= y1)
    return [first < 0 ? Infinity : first, this.found.findLastIndex((y) => y <= y2)]
  }

  /** The row that is shown so many lines further down; undefined where there is none. */
  rowFrom(y: number, lines: number): number | undefined {
    if (this.found) return this.found[this.found.indexOf(y) + lines]
    return this.options.data[y + lines] && y + lines
  }

  /** The same, but never beyond the first or the last row. */
  rowNear(y: number, lines: number): number {
    const places = this.found ?? this.options.data
    const from = this.found ? this.found.indexOf(y) : y
    const line = Math.min(Math.max(from + lines, 0), places.length - 1)
    return this.found ? (this.found[line] ?? y) : line
  }

  /** The last row that holds something. */
  get end(): number {
    const y = this.options.data.findLastIndex((row) => !isBlank(row))
    return this.found ? (this.found.findLast((one) => one <= y) ?? 0) : Math.max(y, 0)
  }

  /** The rows from `y1` to `y2`, without those that a search hides. */
  rows(y1: number, y2 = Infinity): Cells[] {
    const rows = this.options.data.slice(y1, y2 + 1)
    return this.found ? rows.filter((row) => this.seen.has(row)) : rows
  }

  /** The place that was touched; undefined beside the sheet. */
  at({ target }: MouseEvent): Spot | undefined {
    const cell = (target as HTMLElement).closest<HTMLElement>('.sheet-cell, .sheet-title')
    if (!cell) return undefined
    return { x: Number(cell.dataset.x ?? -1), y: Number(cell.closest<HTMLElement>('.sheet-line')?.dataset.y ?? -1) }
  }

  /** Makes the columns as wide as these rows need. */
  fit(rows = this.options.data, numbersOnly = false) {
    this.widths.fit(rows, numbersOnly)
    this.spread()
  }

  refresh(rows: Cells[]) {
    this.lines.refresh(rows)
  }

  /** Writes rows over those from `at` on, or inserts them there. */
  put(at: number, rows: Cells[], inserts: boolean) {
    this.options.data.splice(at, inserts ? 0 : rows.length, ...rows)
    // the user sees the rows that he adds during a search
    for (const row of rows) if (isBlank(row)) this.seen.add(row)
    this.spare()
    // a number that is cut off misleads, a name doesn't
    if (inserts) this.fit(rows, true)
    this.changed()
    if (inserts) this.options.inserted(at, rows.length)
  }

  remove(rows: Cells[]) {
    const gone = new Set(rows)
    this.show(this.options.data.filter((row) => !gone.has(row)))
  }

  /** There is always an empty row left to type in. */
  private spare() {
    const { columns, data, least } = this.options
    while (data.length < least || !isBlank(data.at(-1)!)) data.push(columns.map(() => ''))
  }

  /** Empty rows stay at the end. */
  sort(x: number, descending: boolean) {
    const { columns, data } = this.options
    const filled = data.filter((row) => !isBlank(row))
    this.show(inOrder(filled, columns[x]!, (row) => row[x], descending))
  }

  /** Leaves only these rows, in this order. */
  show(rows: Cells[]) {
    const { data } = this.options
    data.length = 0
    for (const row of rows) data.push(row)
    this.spare()
    this.changed()
  }

  append(column: Column, valueOf: (row: Cells) => unknown) {
    const x = this.options.columns.push(column) - 1
    for (const row of this.options.data) row[x] = valueOf(row)
    this.widths.take()
    this.titles.draw()
    this.spread()
  }

  search(text: string) {
    this.wanted = text.trim().toLowerCase()
    this.seen = new WeakSet()
    this.changed()
  }

  private changed() {
    const { columns, data } = this.options
    const shown = columns.flatMap((column, x) => (column.hidden ? [] : [{ column, x }]))
    const holds = (row: Cells) =>
      shown.some(({ column, x }) => textOf(row[x], column).toLowerCase().includes(this.wanted))
    const isShown = (row: Cells) => this.seen.has(row) || (holds(row) && Boolean(this.seen.add(row)))
    this.found = this.wanted ? data.flatMap((row, y) => (isShown(row) ? [y] : [])) : undefined
    this.draw()
  }

  destroy() {
    this.frame.destroy()
  }
}
