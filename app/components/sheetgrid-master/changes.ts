/** When the user changes a cell of a spreadsheet page, the app checks it, and looks up the record that it names. */
import { amountsOf } from '#model/record-amounts.ts'
import { passed } from '#model/check/result.ts'
import type { Column } from '#model/table.ts'
import { addCandidate } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { isEmpty } from '#app/fields/words.ts'
import { valueCheck } from './checks.ts'
import type { Step } from './history.ts'
import { isComboBox, takesOnlyRecords, idByName } from './lookups.ts'
import { writeCells, writeReference, recordOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'

export interface Change {
  row: Cells
  x: number
  value: unknown
  old: unknown
  /** The record that was chosen; empty for a typed text. */
  selectId: string
  /** One undo takes back the change and all that follows from it. */
  step?: Step
}

/** Without a line to the server a value can't be checked: it passes for now, and is checked before it is saved. */
const acceptedForNow = passed('')

/** Returns why the old value was put back, or an empty text if the new one stays. */
export async function dataSet(sheet: Sheet, { row, x, value, old, selectId, step }: Change): Promise<string> {
  const { grid, fa } = sheet
  const column = grid!.options.columns[x]!
  if (!isEmpty(value)) {
    const y = grid!.yOf(row)
    const { result, msg } = await valueCheck(sheet, { x1: x, y1: y, x2: x, y2: y }, step).catch(() => acceptedForNow)
    if (!result) {
      // the user may have typed something else meanwhile
      if (row[x] === value) writeCells(sheet, row, { [column.id]: old }, step)
      return msg
    }
  }
  if (isComboBox(column) || takesOnlyRecords(column)) {
    const _id = selectId || (await idByName(fa, column, value).catch(() => undefined))
    if (row[x] !== value) return ''
    if (_id === undefined || (!_id && !isEmpty(value) && takesOnlyRecords(column))) {
      writeCells(sheet, row, { [column.id]: old }, step)
      return _id === undefined ? ` ${x}.${column.title} 连接失败；` : `${column.title}没有这条记录，`
    }
    writeReference(sheet, row, column, _id, step)
  }
  if (FIELDS_OF_DUE_AMOUNT.includes(column.id)) updateDueAmount(sheet, row, step)
  for (const one of grid!.options.columns)
    if (one.datar?.tbname === fa.tbname && isComboBox(one)) offerUnsavedRows(sheet, one)
  addCandidate(column, value)
  return ''
}

const FIELDS_OF_DUE_AMOUNT = ['amount', 'discount']

/** As on the form, a new amount or discount changes what is due. */
function updateDueAmount(sheet: Sheet, row: Cells, step?: Step) {
  const columns = sheet.grid!.options.columns.map(({ id }) => id)
  const { dueAmount } = amountsOf(recordOf(sheet, row), { columns })
  if (dueAmount !== undefined) writeCells(sheet, row, { dueAmount }, step)
}

/** A column may name records of the same table, such as the parent of a department: unsaved rows are offered, too. */
function offerUnsavedRows({ grid }: Sheet, column: Column) {
  const { columns, data } = grid!.options
  const [field] = Object.keys(column.datar?.matchObj ?? {})
  const x = columns.findIndex(({ id }) => id === field)
  if (x < 0) return
  const filledRows = data.slice(0, -1)
  const values = filledRows.map((row) => String(row[x] ?? ''))
  column.source = [' ', '顶级', ...values.filter(Boolean)]
}
