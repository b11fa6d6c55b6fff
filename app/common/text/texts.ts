/** A record's values as texts: for cards, paper and files. */
import { isNumeric } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import type { Column } from '#model/table.ts'
import { partsOf } from '#app/fields/array/reading.ts'
import { textOf } from '#app/fields/readings.ts'
import { words } from '#app/fields/words.ts'
import { gettime } from './dateUtil.ts'

/** Times are stored in milliseconds: these numbers are larger than any amount. */
const isLong = (value: unknown) => Number.isInteger(value) && String(value).length > 11

/** The value of a cell in a file, where numbers stay numbers. */
export function cellOf(value: unknown, column?: Column): string | number | unknown[] {
  // a choice may be stored as 0, and is not missing then
  if (column && isChoice(column)) return textOf(value, column)
  if (!value) return ''
  // Birthdays have no hour. Those near 1970 are small numbers, which `isLong` does not find.
  if (column?.yearsBack) return textOf(value, column)
  if (column?.isMonth) return formatDate(value, 'YYYY-MM').data
  // an article from a spreadsheet may have its bar code as its name: this number is no time
  if (isLong(value) && column?.type === 'autocomplete') return String(value)
  if (isLong(value)) return formatDate(value, 'YYYY-MM-DD hh:mm:ss').data
  if (Array.isArray(value)) return value.map((one, at) => ` ${at + 1}.${partsOf(one, column ?? {}).join(',')}`).join('')
  if (typeof value === 'object') return Object.values(value)
  return column && typeof value === 'string' ? textOf(value, column) : (value as string | number)
}

const isChoice = ({ items }: Column) => items?.some(({ _id }) => _id !== undefined)

const isFigure = ({ type, inputmode }: Column) => ['number', 'digit'].includes(type) || inputmode === 'decimal'

/** In files, amounts stored as texts become numbers, which a spreadsheet can add up; a size of 1.10 stays a text. */
export const numberIn = (cell: unknown, column?: Column) =>
  column && isFigure(column) && isNumeric(cell) && String(cell).length < 16 ? Number(cell) : cell

export const cellText = (value: unknown, column?: Column) => String(cellOf(value, column))

/** On cards a time reads 昨天 or 去年. */
export function cardText(value: unknown, column?: Column) {
  if (column?.isMonth) return cellText(value, column)
  if (column?.type === 'calendar' && !column.yearsBack) return gettime(value)
  if (column) return textOf(value, column)
  return Array.isArray(value) ? `${value.length}条` : words(value)
}

/** Paper has full dates: on another day 昨天 would be wrong. */
export const paperText = (value: unknown, column?: Column) =>
  column?.type === 'calendar' ? cellText(value, column) : cardText(value, column)

/** Whether a spreadsheet program would read this text as a formula, such as =A1 or -A1. Some formulas send data. */
export const isFormula = (text: string) => /^\s*([=@]|[-+](?![\d.]*$))/.test(text)

const marks: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** Makes a text safe inside a web page: its signs < > & would otherwise be read as parts of tags. */
export const escaped = (text: string) => text.replace(/[&<>]/g, (mark) => marks[mark]!)
