import { numberingOf } from '#model/numbers.ts'
import type { Column } from '#model/table.ts'

const NUMBERED = '自动编号'

/** The text in an empty field. A locked one only says whether the server will fill in a number. */
export function hintOf(column: Column, locked = false): string {
  if (locked) return numberingOf(column) ? NUMBERED : ''
  if (column.placeholder) return column.placeholder
  if (numberingOf(column)) return NUMBERED
  const most = Number(column.funs?.find(({ name }) => name === 'isLength')?.param.maxLength)
  return most ? `${most}个字以内!` : ''
}
