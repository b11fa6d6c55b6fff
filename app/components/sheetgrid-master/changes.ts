/** Checks what a user enters in a cell of a spreadsheet page. If it is the name of a record, finds that record. */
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
  /** The record's id, if the user has chosen a record or copied a cell with one. Empty if he has typed a text. */
  selectId: string
  /** One undo takes back the change and all that follows from it. */
  step?: Step
}

/** If the server does not answer, values that it must check are accepted for now. The save checks them again. */
const acceptedForNow = passed('')

/** If the new value is refused, puts the old one back and returns the reason; otherwise returns an empty text. */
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

/** Computes the amount due after a change of the amount or the discount, as the form does. */
function updateDueAmount(sheet: Sheet, row: Cells, step?: Step) {
  const columns = sheet.grid!.options.columns.map(({ id }) => id)
  const { dueAmount } = amountsOf(recordOf(sheet, row), { columns })
  if (dueAmount !== undefined) writeCells(sheet, row, { dueAmount }, step)
}

/**
 * If a combo box searches the table that the sheet shows, it offers all rows of the sheet, also unsaved ones.
 * No table's description has such a combo box, but saved column settings may have one.
 */
function offerUnsavedRows({ grid }: Sheet, column: Column) {
  const { columns, data } = grid!.options
  const [field] = Object.keys(column.datar?.matchObj ?? {})
  const x = columns.findIndex(({ id }) => id === field)
  if (x < 0) return
  const filledRows = data.slice(0, -1)
  const values = filledRows.map((row) => String(row[x] ?? ''))
  column.source = [' ', '顶级', ...values.filter(Boolean)]
}
