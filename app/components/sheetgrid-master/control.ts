/** The grid control, which draws the titles of a sheet and lets people set how wide its columns are. */
import { FrozenColumnsModule, ResizeColumnsModule, Tabulator } from 'tabulator-tables'
import type { ColumnDefinition } from 'tabulator-tables'
import 'tabulator-tables/dist/css/tabulator_simple.min.css'
import './grid.css'
import type { Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'
import type { Cells } from '#app/common/fun/sheetRows.ts'
import { textOf } from '#app/fields/readings.ts'
import { letterIn } from '#app/kit/screen.ts'

Tabulator.registerModule([FrozenColumnsModule, ResizeColumnsModule])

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

/** Resolves once it stands. */
export async function createControl(host: HTMLElement, columns: Column[]) {
  const held = columns.findIndex((column) => !column.hidden)
  const control = new Tabulator(host, {
    height: '100%',
    // it knows of no rows: drawn by it, they would make a slow phone scroll in jerks
    renderVertical: 'basic',
    columns: columns.flatMap((column, x) => (column.hidden ? [] : [definitionOf(column, x, x === held)])),
    rowHeader: { width: NUMBERS, frozen: true, resizable: false },
  })
  await new Promise<void>((resolve) => control.on('tableBuilt', resolve))
  letter = letterIn(host) || letter
  return control
}

export const definitionOf = (column: Column, x: number, frozen = false): ColumnDefinition => ({
  title: escaped(column.title),
  field: String(x),
  frozen,
  width: Number.parseFloat(column.width ?? '') || USUAL,
  minWidth: NARROWEST,
  resizable: 'header',
  cssClass: fieldOf(column.type).numeric ? 'is-number' : undefined,
})

/** How wide a Chinese letter is drawn. */
let letter = 15

/** About as many pixels as a text takes. */
export const lengthOf = (text: string) =>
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
