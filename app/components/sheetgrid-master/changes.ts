/** What follows when the user has changed a cell: its check, and the id of the record that it names. */
import { amountsOf } from '#model/record-amounts.ts'
import { passed } from '#model/check/result.ts'
import type { Column } from '#model/table.ts'
import { addCandidate } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { isEmpty } from '#app/fields/words.ts'
import { valueCheck } from './checks.ts'
import type { Step } from './history.ts'
import { isLookup, isPicked, recordNamed } from './lookups.ts'
import { put, putReference, recordOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'

export interface Change {
  row: Cells
  x: number
  value: unknown
  old: unknown
  /** The record that was chosen; empty for a typed text. */
  selectId: string
  /** One undo takes back the change and all that has followed from it. */
  step?: Step
}

/** Stands for a check that the server has not answered: the value stays, and is checked again before it is saved. */
const open = passed('')

/** Resolves why the value was put back; an empty text when it stays. */
export async function dataSet(sheet: Sheet, { row, x, value, old, selectId, step }: Change): Promise<string> {
  const { grid, fa } = sheet
  const column = grid!.options.columns[x]!
  if (!isEmpty(value)) {
    const y = grid!.yOf(row)
    const { result, msg } = await valueCheck(sheet, { x1: x, y1: y, x2: x, y2: y }, step).catch(() => open)
    if (!result) {
      // the user may have typed something else meanwhile
      if (row[x] === value) put(sheet, row, { [column.id]: old }, step)
      return msg
    }
  }
  if (isLookup(column) || isPicked(column)) {
    const _id = selectId || (await recordNamed(fa, column, value).catch(() => undefined))
    if (row[x] !== value) return ''
    if (_id === undefined || (!_id && !isEmpty(value) && isPicked(column))) {
      put(sheet, row, { [column.id]: old }, step)
      return _id === undefined ? ` ${x}.${column.title} 连接失败；` : `${column.title}没有这条记录，`
    }
    putReference(sheet, row, column, _id, step)
  }
  if (SUMMED.includes(column.id)) followSums(sheet, row, step)
  for (const one of grid!.options.columns) if (one.datar?.tbname === fa.tbname && isLookup(one)) offerOwn(sheet, one)
  addCandidate(column, value)
  return ''
}

const SUMMED = ['amount', 'discount']

/** A new amount or discount changes what is due, as on the record's form. */
function followSums(sheet: Sheet, row: Cells, step?: Step) {
  const columns = sheet.grid!.options.columns.map(({ id }) => id)
  const { dueAmount } = amountsOf(recordOf(sheet, row), { columns })
  if (dueAmount !== undefined) put(sheet, row, { dueAmount }, step)
}

/** Where a column names records of the sheet's own table, rows that are not saved yet can be chosen, too. */
function offerOwn({ grid }: Sheet, column: Column) {
  const { columns, data } = grid!.options
  const [field] = Object.keys(column.datar?.matchObj ?? {})
  const x = columns.findIndex(({ id }) => id === field)
  if (x < 0) return
  const values = data.slice(0, -1).map((row) => String(row[x] ?? ''))
  column.source = [' ', '顶级', ...values.filter(Boolean)]
}
