/** The grid control, set up for a sheet: rows that are lists of values, columns named by their position. */
import { FilterModule, FormatModule, FrozenColumnsModule, ResizeColumnsModule, Tabulator } from 'tabulator-tables'
import type { ColumnDefinition } from 'tabulator-tables'
import 'tabulator-tables/dist/css/tabulator_simple.min.css'
import './grid.css'
import type { Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'
import type { Cells } from '#app/common/fun/sheetRows.ts'
import { textOf } from '#app/fields/readings.ts'
import { letterIn } from '#app/kit/screen.ts'
import type { GridOptions } from './grid.ts'
import { EvenRows, ROW } from './rows.ts'

Tabulator.registerModule([FilterModule, FormatModule, FrozenColumnsModule, ResizeColumnsModule])

/** The width of the row numbers. */
export const NUMBERS = 44
const NARROWEST = 60
const USUAL = 100
const WIDEST = 220
/** What stays in sight leaves room for the others. */
const HELD = 0.36

/** The control takes texts for markup. */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

/** Resolves once it stands. `numberOf` gives what the row's first cell shows, and whether it warns. */
export async function createControl(
  host: HTMLElement,
  { columns, data, placeholder }: GridOptions,
  numberOf: (row: Cells) => [number: number, warns: boolean],
) {
  const numbered: ColumnDefinition['formatter'] = (cell) => {
    const [number, warns] = numberOf(cell.getData() as Cells)
    return `<span class="${warns ? 'is-refused' : ''}">${number}</span>`
  }
  const held = columns.findIndex((column) => !column.hidden)
  const control = new Tabulator(host, {
    height: '100%',
    rowHeight: ROW,
    renderVertical: EvenRows,
    rowFormatter: (row) => setUp(row.getElement()),
    data,
    placeholder,
    // a hidden column would take its time and no room
    columns: columns.flatMap((column, x) => (column.hidden ? [] : [definitionOf(column, x, x === held)])),
    // its type knows only the control's own formatters
    rowHeader: { width: NUMBERS, frozen: true, resizable: false, formatter: numbered as any },
  })
  await new Promise<void>((resolve) => control.on('tableBuilt', resolve))
  letter = letterIn(host) || letter
  // a column that somebody has made narrow cuts off what it holds
  control.on('columnResized', () => host.classList.add('is-cut'))
  return control
}

function setUp(row: HTMLElement) {
  // the control measures every row that it fills, which costs a slow phone most of its time
  Object.defineProperty(row, 'offsetHeight', { value: ROW, configurable: true })
  // whatever stays in sight by itself is a layer of its own: the number and the first column share one
  row.insertAdjacentHTML('afterbegin', '<div class="sheet-held"></div>')
  row.firstElementChild!.append(...row.querySelectorAll('.tabulator-frozen'))
}

export const definitionOf = (column: Column, x: number, frozen = false): ColumnDefinition => ({
  title: escaped(column.title),
  field: String(x),
  frozen,
  width: Number.parseFloat(column.width ?? '') || USUAL,
  minWidth: NARROWEST,
  resizable: 'header',
  cssClass: fieldOf(column.type).numeric ? 'is-number' : undefined,
  formatter(cell) {
    const element = cell.getElement()
    const text = textOf(cell.getValue(), column)
    // cutting off every cell, whether it needs it or not, makes a phone scroll in jerks
    element.classList.toggle('is-long', lengthOf(text) > cell.getColumn().getWidth())
    // a text is there at once, while markup would have to be read
    return element.ownerDocument.createTextNode(text) as unknown as HTMLElement
  },
})

/** How wide a Chinese letter is drawn. */
let letter = 15

/** About as many pixels as a text takes. */
const lengthOf = (text: string) =>
  18 + [...text].reduce((sum, one) => sum + (one > '\u2e7f' ? letter : letter * 0.6), 0)

/** Makes columns as wide as what they hold, within reason; `numbersOnly` leaves the others as they are. */
export function fit(control: Tabulator, columns: Column[], rows: Cells[], numbersOnly = false) {
  for (const one of control.getColumns()) {
    const x = Number(one.getField() ?? -1)
    const column = columns[x]
    if (!column || (numbersOnly && !fieldOf(column.type).numeric)) continue
    const longest = rows.reduce((most, row) => Math.max(most, lengthOf(textOf(row[x], column))), lengthOf(column.title))
    const width = Math.min(longest, one.getDefinition().frozen ? Math.max(innerWidth * HELD, USUAL) : WIDEST)
    if (width > one.getWidth()) one.setWidth(width)
  }
}
