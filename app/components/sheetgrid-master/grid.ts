/** The table of a spreadsheet page: sorts, searches and inserts rows, and draws those in sight. */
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
  leastRows: number
  placeholder: () => string
  inserted: (at: number, count: number) => void
}

export const isBlank = (row: Cells) => row.every((cell) => cell === '')

export class Grid {
  readonly frame: Frame
  private readonly widths: Widths
  private readonly titles: Titles
  private readonly lines: Lines
  private searchText = ''
  /** While the user searches: the places in `data` of the rows that he sees. */
  private foundPlaces?: number[]
  /** Found rows stay in sight, whatever the user types into them. */
  private foundRows = new WeakSet<Cells>()

  /** If the last save refused a row, `refusedColumnOf` returns its faulty column, or -1 if that column is not known. */
  constructor(
    host: HTMLElement,
    readonly options: GridOptions,
    refusedColumnOf: (row: Cells) => number | undefined,
  ) {
    this.keepEmptyRow()
    host.role = 'grid'
    host.innerHTML = '<div class="sheet-holder" role="presentation"></div>'
    const holder = host.firstElementChild as HTMLElement
    const { columns, data, placeholder } = options
    const count = () => this.foundPlaces?.length ?? data.length
    const at = (line: number) => {
      const y = this.foundPlaces?.[line] ?? line
      return { row: data[y]!, y, refusedColumn: refusedColumnOf(data[y]!) }
    }
    this.widths = new Widths(host, columns)
    this.titles = new Titles(holder, this.widths, {
      changed: () => this.applyWidths(),
      fit: (one) => {
        this.widths.fitOne(one, data)
        this.applyWidths()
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
        this.applyWidths()
      },
    )
    this.applyWidths()
  }

  private applyWidths() {
    this.lines.applyWidths(this.widths)
    this.draw()
  }

  draw() {
    this.lines.refresh()
    this.frame.draw()
  }

  yOf(row: Cells): number {
    return this.options.data.indexOf(row)
  }

  /**
   * Returns the first and the last line in which the rows `y1` to `y2` stand. While a search hides some rows, row 8 may
   * stand in line 2. If the search hides all the rows `y1` to `y2`, `last` is smaller than `first`.
   */
  private linesOf(y1: number, y2: number): [first: number, last: number] {
    if (!this.foundPlaces) return [y1, y2]
    const first = this.foundPlaces.findIndex((y) => y >= y1)
    return [first < 0 ? Infinity : first, this.foundPlaces.findLastIndex((y) => y <= y2)]
  }

  /** Returns the row that stands `lines` lines below the row `y`. Rows that a search hides do not count. */
  rowFrom(y: number, lines: number): number | undefined {
    if (this.foundPlaces) return this.foundPlaces[this.foundPlaces.indexOf(y) + lines]
    return y + lines in this.options.data ? y + lines : undefined
  }

  /** Like `rowFrom`, but stops at the first and at the last row. */
  rowNear(y: number, lines: number): number {
    const places = this.foundPlaces ?? this.options.data
    const from = this.foundPlaces ? this.foundPlaces.indexOf(y) : y
    const line = Math.min(Math.max(from + lines, 0), places.length - 1)
    return this.foundPlaces ? (this.foundPlaces[line] ?? y) : line
  }

  get lastFilledRow(): number {
    const y = this.options.data.findLastIndex((row) => !isBlank(row))
    return this.foundPlaces ? (this.foundPlaces.findLast((one) => one <= y) ?? 0) : Math.max(y, 0)
  }

  rows(y1: number, y2 = Infinity): Cells[] {
    const rows = this.options.data.slice(y1, y2 + 1)
    return this.foundPlaces ? rows.filter((row) => this.foundRows.has(row)) : rows
  }

  spotAt({ target }: MouseEvent): Spot | undefined {
    const cell = (target as HTMLElement).closest<HTMLElement>('.sheet-cell, .sheet-title')
    if (!cell) return undefined
    return { x: Number(cell.dataset.x ?? -1), y: Number(cell.closest<HTMLElement>('.sheet-line')?.dataset.y ?? -1) }
  }

  fit(rows = this.options.data, numbersOnly = false) {
    this.widths.fit(rows, numbersOnly)
    this.applyWidths()
  }

  refresh(rows: Cells[]) {
    this.lines.refresh(rows)
  }

  /** Replaces the rows from `at` on, or inserts rows there. */
  put(at: number, rows: Cells[], inserts: boolean) {
    this.options.data.splice(at, inserts ? 0 : rows.length, ...rows)
    // the user sees the rows that he adds during a search
    for (const row of rows) if (isBlank(row)) this.foundRows.add(row)
    this.keepEmptyRow()
    // widens columns only for numbers: a number that is cut off misleads, a name doesn't
    if (inserts) this.fit(rows, true)
    this.applySearch()
    if (inserts) this.options.inserted(at, rows.length)
  }

  remove(rows: Cells[]) {
    const gone = new Set(rows)
    this.replaceAll(this.options.data.filter((row) => !gone.has(row)))
  }

  private keepEmptyRow() {
    const { columns, data, leastRows } = this.options
    while (data.length < leastRows || !isBlank(data.at(-1)!)) data.push(columns.map(() => ''))
  }

  sort(x: number, descending: boolean) {
    const { columns, data } = this.options
    const filled = data.filter((row) => !isBlank(row))
    this.replaceAll(inOrder(filled, columns[x]!, (row) => row[x], descending))
  }

  replaceAll(rows: Cells[]) {
    const { data } = this.options
    data.length = 0
    for (const row of rows) data.push(row)
    this.keepEmptyRow()
    this.applySearch()
  }

  addColumn(column: Column, valueOf: (row: Cells) => unknown) {
    const x = this.options.columns.push(column) - 1
    for (const row of this.options.data) row[x] = valueOf(row)
    this.widths.addNewColumns()
    this.titles.draw()
    this.applyWidths()
  }

  search(text: string) {
    this.searchText = text.trim().toLowerCase()
    this.foundRows = new WeakSet()
    this.applySearch()
  }

  private applySearch() {
    const { columns, data } = this.options
    const shown = columns.flatMap((column, x) => (column.hidden ? [] : [{ column, x }]))
    const holds = (row: Cells) =>
      shown.some(({ column, x }) => textOf(row[x], column).toLowerCase().includes(this.searchText))
    if (this.searchText) for (const row of data) if (!this.foundRows.has(row) && holds(row)) this.foundRows.add(row)
    this.foundPlaces = this.searchText ? data.flatMap((row, y) => (this.foundRows.has(row) ? [y] : [])) : undefined
    this.draw()
  }

  destroy() {
    this.frame.destroy()
  }
}
