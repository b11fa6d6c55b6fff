import { numberingOf } from '#model/numbers.ts'
import type { Column } from '#model/table.ts'

const NUMBERED = '自动编号'

/** What an empty field says that it takes; without a bound it takes anything. A locked one takes only what it gets by itself. */
export function hintOf(column: Column, locked = false): string {
  if (locked) return numberingOf(column) ? NUMBERED : ''
  if (column.placeholder) return column.placeholder
  if (numberingOf(column)) return NUMBERED
  const most = Number(column.funs?.find(({ name }) => name === 'isLength')?.param.maxLength)
  return most ? `${most}个字以内!` : ''
}
