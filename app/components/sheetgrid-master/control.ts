/** The grid control, which draws the titles of a sheet and lets people set how wide its columns are. */
import { FrozenColumnsModule, ResizeColumnsModule, Tabulator } from 'tabulator-tables'
import type { ColumnComponent, ColumnDefinition } from 'tabulator-tables'
import 'tabulator-tables/dist/css/tabulator_simple.min.css'
import './grid.css'
import type { Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { escaped } from '#app/common/text/texts.ts'
import { textOf } from '#app/fields/readings.ts'
import { letterIn } from '#app/kit/screen.ts'

Tabulator.registerModule([FrozenColumnsModule, ResizeColumnsModule])

/** The width of the row numbers, in Chinese letters beside their margins. */
const NUMBERS = 2.4
const NARROWEST = 60
const USUAL = 100
const WIDEST = 220
/** What stays in sight leaves room for the others. */
const HELD = 0.36

/** Resolves once it stands. */
export async function createControl(host: HTMLElement, columns: Column[], rows: Cells[]) {
  const held = columns.findIndex((column) => !column.hidden)
  const control = new Tabulator(host, {
    height: '100%',
    // it knows of no rows: drawn by it, they would make a slow phone scroll in jerks
    renderVertical: 'basic',
    columns: columns.flatMap((column, x) => (column.hidden ? [] : [definitionOf(column, x, x === held)])),
    rowHeader: { frozen: true, resizable: false },
  })
  await new Promise<void>((resolve) => control.on('tableBuilt', resolve))
  letter = letterIn(host) || letter
  control.getColumns()[0]!.setWidth(Math.round(8 + NUMBERS * letter))
  fitOnDoubleClick(host, control, columns, rows)
  return control
}

export const definitionOf = (column: Column, x: number, frozen = false): ColumnDefinition => ({
  title: escaped(column.title),
  field: String(x),
  frozen,
  width: Number.parseFloat(column.width ?? '') || USUAL,
  minWidth: NARROWEST,
  resizable: 'header',
})

/** How wide a Chinese letter is drawn. */
let letter = 15

/** Signs, arrows and the like are drawn as wide as Chinese letters, and so are these. */
const isWide = (one: string) => one >= '\u2000' || 'MWmw@%'.includes(one)
const isCapital = (one: string) => one >= 'A' && one <= 'Z'

/** As many pixels as a text takes, or a few more. */
export function lengthOf(text: string) {
  let letters = 0
  for (const one of text) letters += isWide(one) ? 1 : isCapital(one) ? 0.75 : 0.6
  return 18 + letters * letter
}

/** The control itself knows of no rows to make a column fit. */
function fitOnDoubleClick(host: HTMLElement, control: Tabulator, columns: Column[], rows: Cells[]) {
  const fitOne = (event: Event) => {
    const edge = (event.target as HTMLElement).closest('.tabulator-col-resize-handle')
    const field = edge?.previousElementSibling?.getAttribute('tabulator-field')
    if (!field) return
    event.stopPropagation()
    const one = control.getColumns().find((column) => column.getField() === field)!
    one.setWidth(needed(one, columns, rows, innerWidth))
  }
  host.addEventListener('dblclick', fitOne, true)
}

/** What a column needs for its title and these rows. */
function needed(one: ColumnComponent, columns: Column[], rows: Cells[], most: number) {
  const x = Number(one.getField())
  const column = columns[x]!
  const longest = rows.reduce(
    (length, row) => Math.max(length, lengthOf(textOf(row[x], column))),
    lengthOf(column.title),
  )
  return Math.min(longest, one.getDefinition().frozen ? mostHeld() : most)
}

const mostHeld = () => Math.max(innerWidth * HELD, USUAL)

/** A phone that was turned has less room beside what stays in sight. */
export function keepRoom(control: Tabulator) {
  const [, held] = control.getColumns()
  if (held && held.getWidth() > innerWidth / 2) held.setWidth(mostHeld())
}

/** Makes columns as wide as what they hold, within reason; `numbersOnly` leaves the others as they are. */
export function fit(control: Tabulator, columns: Column[], rows: Cells[], numbersOnly = false) {
  for (const one of control.getColumns().slice(1)) {
    if (numbersOnly && !fieldOf(columns[Number(one.getField())]!.type).numeric) continue
    const width = needed(one, columns, rows, WIDEST)
    if (width > one.getWidth()) one.setWidth(width)
  }
}
