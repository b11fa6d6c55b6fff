import { numberingOf } from '#model/numbers.ts'
import type { Column } from '#model/table.ts'

/** What an empty field says that it takes; without a bound of its own it is meant for a few words. */
export function hintOf(column: Column): string {
  if (column.placeholder) return column.placeholder
  if (numberingOf(column)) return '自动编号'
  const most = Number(column.funs?.find(({ name }) => name === 'isLength')?.param.maxLength)
  return `${most || 10}个字以内!`
}
