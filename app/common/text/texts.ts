/** A record's values as people read them outside the app: on paper and in other programs. */
import { isNumeric } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import type { Column } from '#model/table.ts'
import { partsOf } from '#app/fields/array/reading.ts'
import { textOf } from '#app/fields/readings.ts'
import { words } from '#app/fields/words.ts'
import { gettime } from './dateUtil.ts'

/** Times are kept in milliseconds, which no sum of money or goods comes near. */
const isTime = (value: unknown) => Number.isInteger(value) && String(value).length > 11

/** In a file numbers stay numbers. Missing values, and those that stand for none, are empty. */
export function cellOf(value: unknown, column?: Column): string | number | unknown[] {
  // a choice may be stored as 0
  if (column?.items?.some(({ _id }) => _id !== undefined)) return textOf(value, column)
  if (!value) return ''
  // asked for without its hour; what lies so far back is a shorter number than other times
  if (column?.yearsBack) return textOf(value, column)
  if (column?.isMonth) return formatDate(value, 'YYYY-MM').data
  if (isTime(value)) return formatDate(value, 'YYYY-MM-DD hh:mm:ss').data
  if (Array.isArray(value)) return value.map((one, at) => ` ${at + 1}.${partsOf(one, column ?? {}).join(',')}`).join('')
  if (typeof value === 'object') return Object.values(value)
  return column && typeof value === 'string' ? textOf(value, column) : (value as string | number)
}

const isFigure = ({ type, inputmode }: Column) => ['number', 'digit'].includes(type) || inputmode === 'decimal'

/** Amounts and quantities may be stored as they were typed; a size of 1.10 is no number. */
export const numberIn = (cell: unknown, column?: Column) =>
  column && isFigure(column) && isNumeric(cell) && String(cell).length < 16 ? Number(cell) : cell

export const cellText = (value: unknown, column?: Column) => String(cellOf(value, column))

/** On cards a time is said as people say it, a birthday has none, and a list without a column is one of records. */
export function cardText(value: unknown, column?: Column) {
  if (column?.isMonth) return cellText(value, column)
  if (column?.type === 'calendar' && !column.yearsBack) return gettime(value)
  if (column) return textOf(value, column)
  return Array.isArray(value) ? `${value.length}条` : words(value)
}

/** Paper is read on other days, when yesterday is another one. */
export const paperText = (value: unknown, column?: Column) =>
  column?.type === 'calendar' ? cellText(value, column) : cardText(value, column)

/** What spreadsheet programs would work out, and whoever typed it could make them fetch or send something. */
export const isFormula = (text: string) => /^\s*([=@]|[-+](?![\d.]*$))/.test(text)

const marks: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** For what takes texts for markup. */
export const escaped = (text: string) => text.replace(/[&<>]/g, (mark) => marks[mark]!)
