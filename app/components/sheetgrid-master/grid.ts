/** The grid control as the sheet uses it: rows that are lists of values, all equally high, and one selected block. */
import {
  FilterModule,
  FormatModule,
  FrozenColumnsModule,
  ResizeColumnsModule,
  ResizeTableModule,
  Tabulator,
} from 'tabulator-tables'
import type { ColumnDefinition, RowComponent } from 'tabulator-tables'
import 'tabulator-tables/dist/css/tabulator_simple.min.css'
import './grid.css'
import type { Cells } from '#app/common/fun/sheetRows.ts'
import type { Column } from '#model/table.ts'
import { textOf } from './cells.ts'

Tabulator.registerModule([FilterModule, FormatModule, FrozenColumnsModule, ResizeColumnsModule, ResizeTableModule])

/** A finger hits one row and not its neighbour. */
const ROW = 44
const NUMBERS = 44
const NARROWEST = 60
const WIDTH = 100
const WIDEST = 220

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
}

/** The control takes texts for markup. */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

/** About as many pixels as a text takes. */
const lengthOf = (text: string) => 18 + [...text].reduce((sum, letter) => sum + (letter > '\u2e7f' ? 15 : 9), 0)

const collator = new Intl.Collator('zh-CN', { numeric: true })

export class Grid {
  private readonly table: Tabulator
  private holder!: HTMLElement
  private box!: HTMLElement
  private places?: Map<Cells, number>
  private rows?: Map<Cells, RowComponent>
  private block?: Block
  private searching = false

  /** `isRefused` marks rows whose numbers warn. */
  static async create(
    host: HTMLElement,
    options: GridOptions,
    isRefused: (row: Cells) => boolean,
    scrolled: () => void,
  ) {
    const grid = new Grid(host, options, isRefused)
    await new Promise<void>((resolve) => grid.table.on('tableBuilt', resolve))
    grid.holder = host.querySelector<HTMLElement>('.tabulator-tableholder')!
    grid.holder.insertAdjacentHTML('beforeend', '<i class="sheet-box"></i>')
    grid.box = grid.holder.querySelector<HTMLElement>('.sheet-box')!
    grid.holder.addEventListener('scroll', scrolled, { passive: true })
    grid.table.on('columnResized', () => grid.draw())
    return grid
  }

  private constructor(
    host: HTMLElement,
    readonly options: GridOptions,
    isRefused: (row: Cells) => boolean,
  ) {
    const number: ColumnDefinition['formatter'] = (cell) => {
      const row = cell.getData() as Cells
      return `<span class="${isRefused(row) ? 'is-refused' : ''}">${this.yOf(row) + 1}</span>`
    }
    this.table = new Tabulator(host, {
      height: '100%',
      rowHeight: ROW,
      renderVerticalBuffer: 4 * ROW,
      data: options.data,
      columns: options.columns.flatMap((column, x) => (column.hidden ? [] : [this.shown(column, x)])),
      // its type knows only the control's own formatters
      rowHeader: { width: NUMBERS, frozen: true, resizable: false, formatter: number as any },
    })
  }

  private shown(column: Column, x: number): ColumnDefinition {
    return {
      title: escaped(column.title),
      field: String(x),
      width: Number.parseFloat(column.width ?? '') || WIDTH,
      minWidth: NARROWEST,
      resizable: 'header',
      cssClass: ['number', 'digit'].includes(column.type) ? 'is-number' : undefined,
      formatter: (cell) => escaped(textOf(cell.getValue(), column)),
    }
  }

  yOf(row: Cells): number {
    this.places ??= new Map(this.options.data.map((one, y) => [one, y]))
    return this.places.get(row) ?? -1
  }

  /** Makes columns as wide as what they hold, within reason. */
  fit() {
    for (const one of this.table.getColumns()) {
      const x = Number(one.getField() ?? -1)
      const column = this.options.columns[x]
      if (!column) continue
      const longest = Math.max(...this.options.data.map((row) => lengthOf(textOf(row[x], column))))
      if (longest > one.getWidth()) one.setWidth(Math.min(longest, WIDEST))
    }
  }

  /** Shows again what has changed; without rows everything. */
  refresh(rows = this.options.data) {
    this.rows ??= new Map(this.table.getRows().map((row) => [row.getData() as Cells, row]))
    for (const row of rows) this.rows.get(row)?.reformat()
  }

  async put(at: number, rows: Cells[], inserts: boolean) {
    const { data } = this.options
    const before = inserts && data[at - 1]
    const component = before && this.table.getRows()[at - 1]
    data.splice(at, inserts ? 0 : rows.length, ...rows)
    this.forget()
    if (component) await this.table.addData([...rows], false, component)
    else await this.table.replaceData(data as any)
  }

  async remove(rows: Cells[]) {
    const { data } = this.options
    const left = data.filter((row) => !rows.includes(row))
    data.splice(0, data.length, ...left)
    await this.replaced()
  }

  /** Empty rows stay at the end. */
  async sort(x: number, descending: boolean) {
    const isBlank = (row: Cells) => (row.every((cell) => cell === '') ? 1 : 0)
    const column = this.options.columns[x]!
    const text = new Map(this.options.data.map((row) => [row, textOf(row[x], column)]))
    const order = (a: Cells, b: Cells) => collator.compare(text.get(a)!, text.get(b)!) * (descending ? -1 : 1)
    this.options.data.sort((a, b) => isBlank(a) - isBlank(b) || order(a, b))
    await this.replaced()
  }

  async append(column: Column, valueOf: (row: Cells) => unknown) {
    const x = this.options.columns.push(column) - 1
    for (const row of this.options.data) row[x] = valueOf(row)
    await this.table.addColumn(this.shown(column, x))
    this.draw()
  }

  private async replaced() {
    this.forget()
    await this.table.replaceData(this.options.data as any)
  }

  private forget() {
    this.places = undefined
    this.rows = undefined
  }

  /** Shows only rows that hold the text. */
  search(text: string) {
    const wanted = text.trim().toLowerCase()
    const columns = this.options.columns.flatMap((column, x) => (column.hidden ? [] : [{ column, x }]))
    this.searching = wanted !== ''
    if (!wanted) this.table.clearFilter(true)
    else
      this.table.setFilter((row: Cells) =>
        columns.some(({ column, x }) => textOf(row[x], column).toLowerCase().includes(wanted)),
      )
    this.draw()
  }

  /** The place that was touched; undefined beside the sheet. */
  at({ target, clientY }: MouseEvent): Spot | undefined {
    const cell = (target as HTMLElement).closest('.tabulator-cell, .tabulator-col')
    if (!cell) return undefined
    const x = Number(cell.getAttribute('tabulator-field') ?? -1)
    if (cell.classList.contains('tabulator-col')) return { x, y: -1 }
    const line = Math.floor((clientY - this.holder.getBoundingClientRect().top + this.holder.scrollTop) / ROW)
    const y = this.searching ? this.yOf(this.table.getRows('active')[line]?.getData() as Cells) : line
    return y >= 0 && y < this.options.data.length ? { x, y } : undefined
  }

  mark(block: Block) {
    this.block = block
    this.draw()
  }

  private draw() {
    if (!this.block) return
    const { x1, y1, x2, y2 } = this.block
    let [left, width, before] = [0, 0, NUMBERS]
    for (const column of this.table.getColumns()) {
      const x = Number(column.getField() ?? -1)
      if (x >= x1 && x <= x2) {
        if (!width) left = before
        width += column.getWidth()
      }
      if (x >= 0) before += column.getWidth()
    }
    const [top, bottom] = [this.lineOf(y1), this.lineOf(y2)]
    const isSeen = width > 0 && top >= 0 && bottom >= top
    Object.assign(this.box.style, {
      display: isSeen ? 'block' : 'none',
      transform: `translate(${left}px, ${top * ROW}px)`,
      width: `${width}px`,
      height: `${(bottom - top + 1) * ROW}px`,
    })
  }

  /** Where a row is shown, counted from the top; -1 while the search leaves it out. */
  private lineOf(y: number) {
    if (!this.searching) return y
    return this.table.getRows('active').findIndex((row) => row.getData() === (this.options.data[y] as any))
  }

  /** Scrolls as far as a cell needs to be in sight, with `covered` pixels hidden at the bottom. */
  reveal({ x, y }: Spot, covered = 0) {
    const { holder } = this
    const top = this.lineOf(y) * ROW
    const height = holder.clientHeight - covered
    if (top < holder.scrollTop) holder.scrollTop = top
    else if (top + ROW > holder.scrollTop + height) holder.scrollTop = top + ROW - height
    const column = this.table.getColumns().find((one) => one.getField() === String(x))
    const element = column?.getElement()
    if (!element) return
    const left = element.offsetLeft - NUMBERS
    if (left < holder.scrollLeft) holder.scrollLeft = left
    else if (left + NUMBERS + element.offsetWidth > holder.scrollLeft + holder.clientWidth)
      holder.scrollLeft = left + NUMBERS + element.offsetWidth - holder.clientWidth
  }

  /** How many screens of rows lie below the one in sight. */
  screensBelow() {
    const { scrollTop, clientHeight, scrollHeight } = this.holder
    return clientHeight ? (scrollHeight - scrollTop - clientHeight) / clientHeight : Infinity
  }

  place() {
    return { top: this.holder.scrollTop, left: this.holder.scrollLeft }
  }

  destroy() {
    this.table.destroy()
  }
}
