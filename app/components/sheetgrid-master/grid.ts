/** The sheet's rows and columns, and the control that shows them. */
import type { RowComponent, Tabulator } from 'tabulator-tables'
import type { Cells } from '#app/common/fun/sheetRows.ts'
import type { Column } from '#model/table.ts'
import { textOf } from '#app/fields/readings.ts'
import { createControl, definitionOf, fit } from './control.ts'
import { Frame } from './frame.ts'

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
  /** The sheet never has fewer rows. */
  least: number
  /** Stands in place of rows when a search finds none. */
  placeholder: string
}

const isBlank = (row: Cells) => row.every((cell) => cell === '')

const collator = new Intl.Collator('zh-CN', { numeric: true })

export class Grid {
  private control!: Tabulator
  frame!: Frame
  private places?: Map<Cells, number>
  private rows?: Map<Cells, RowComponent>
  private searching = false

  private constructor(readonly options: GridOptions) {
    this.spare()
  }

  /** `isRefused` marks rows whose numbers warn. */
  static async create(host: HTMLElement, options: GridOptions, isRefused: (row: Cells) => boolean) {
    const grid = new Grid(options)
    grid.control = await createControl(host, options, (row) => [grid.yOf(row) + 1, isRefused(row)])
    grid.frame = new Frame(host, grid.control, (y) => grid.lineOf(y))
    return grid
  }

  yOf(row: Cells): number {
    this.places ??= new Map(this.options.data.map((one, y) => [one, y]))
    return this.places.get(row) ?? -1
  }

  /** Where a row is shown, counted from the top; -1 while the search leaves it out. */
  private lineOf(y: number) {
    if (!this.searching) return y
    return this.control.getRows('active').findIndex((row) => row.getData() === (this.options.data[y] as any))
  }

  /** The row that is shown so many lines further down; undefined where there is none. */
  rowFrom(y: number, lines: number): number | undefined {
    const { data } = this.options
    if (!this.searching) return data[y + lines] && y + lines
    const row = this.control.getRows('active')[this.lineOf(y) + lines]
    return row && this.yOf(row.getData() as Cells)
  }

  /** The place that was touched; undefined beside the sheet. */
  at({ target }: MouseEvent): Spot | undefined {
    const cell = (target as HTMLElement).closest('.tabulator-cell, .tabulator-col')
    if (!cell) return undefined
    const x = Number(cell.getAttribute('tabulator-field') ?? -1)
    if (cell.classList.contains('tabulator-col')) return { x, y: -1 }
    const row = this.control.getRows('visible').find((one) => one.getElement().contains(cell))
    return row && { x, y: this.yOf(row.getData() as Cells) }
  }

  /** Makes room for what rows hold. */
  fit(rows = this.options.data) {
    fit(this.control, this.options.columns, rows)
    this.frame.draw()
  }

  /** Shows again what has changed. */
  refresh(rows: Cells[]) {
    for (const row of rows) this.componentOf(row)?.reformat()
  }

  /** Far quicker than to draw the row anew. One that was never drawn gets its number when it is. */
  private renumber(y: number) {
    const row = this.componentOf(this.options.data[y]!)?.getElement()
    const number = row?.querySelector('.tabulator-row-header > span')
    if (number) number.textContent = String(y + 1)
  }

  private componentOf(row: Cells): RowComponent | undefined {
    this.rows ??= new Map(this.control.getRows().map((one) => [one.getData() as Cells, one]))
    return this.rows.get(row)
  }

  /** Writes rows over those from `at` on, or inserts them there. */
  async put(at: number, rows: Cells[], inserts: boolean) {
    const { data } = this.options
    const before = inserts ? data[at - 1] : undefined
    data.splice(at, inserts ? 0 : rows.length, ...rows)
    const added = [...rows, ...this.spare()]
    this.places = undefined
    if (!before) return this.replaced()
    const behind = this.componentOf(before)
    this.rows = undefined
    await this.control.addData(added, false, behind)
    // the rows below have other numbers now
    for (let y = at + added.length; y < data.length; y++) this.renumber(y)
    // half a number misleads, while half a name only waits for a tap
    fit(this.control, this.options.columns, rows, true)
  }

  async remove(rows: Cells[]) {
    const { data } = this.options
    const left = data.filter((row) => !rows.includes(row))
    data.splice(0, data.length, ...left)
    this.spare()
    await this.replaced()
  }

  /** There is always an empty row left to type in. */
  private spare(): Cells[] {
    const { columns, data, least } = this.options
    const added: Cells[] = []
    while (data.length < least || !isBlank(data.at(-1)!)) {
      const row = columns.map(() => '')
      data.push(row)
      added.push(row)
    }
    return added
  }

  /** Empty rows stay at the end. */
  async sort(x: number, descending: boolean) {
    const { columns, data } = this.options
    const texts = new Map(data.map((row) => [row, textOf(row[x], columns[x]!)]))
    const order = (a: Cells, b: Cells) => collator.compare(texts.get(a)!, texts.get(b)!) * (descending ? -1 : 1)
    data.sort((a, b) => Number(isBlank(a)) - Number(isBlank(b)) || order(a, b))
    await this.replaced()
  }

  async append(column: Column, valueOf: (row: Cells) => unknown) {
    const x = this.options.columns.push(column) - 1
    for (const row of this.options.data) row[x] = valueOf(row)
    await this.control.addColumn(definitionOf(column, x))
  }

  /** Shows only rows that hold the text. */
  search(text: string) {
    const wanted = text.trim().toLowerCase()
    const columns = this.options.columns.flatMap((column, x) => (column.hidden ? [] : [{ column, x }]))
    const holds = (row: Cells) => columns.some(({ column, x }) => textOf(row[x], column).toLowerCase().includes(wanted))
    this.searching = wanted !== ''
    if (wanted) this.control.setFilter(holds)
    else this.control.clearFilter(true)
    this.frame.draw()
  }

  private async replaced() {
    this.places = undefined
    this.rows = undefined
    await this.control.replaceData(this.options.data as any)
  }

  /** How many screens of rows lie below those in sight. */
  screensBelow() {
    return this.frame.screensBelow(this.searching ? undefined : this.options.data.length)
  }

  destroy() {
    this.frame.destroy()
    this.control.destroy()
  }
}
