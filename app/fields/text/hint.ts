import { numberingOf } from '#model/numbers.ts'
import type { Column } from '#model/table.ts'

/** What an empty field says that it takes; without a bound it takes anything. */
export function hintOf(column: Column): string {
  if (column.placeholder) return column.placeholder
  if (numberingOf(column)) return '自动编号'
  const most = Number(column.funs?.find(({ name }) => name === 'isLength')?.param.maxLength)
  return most ? `${most}个字以内!` : ''
}
