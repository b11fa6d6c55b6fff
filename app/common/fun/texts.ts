/** A record's values as people read them outside the app: on paper and in other programs. */
import { formatDate } from '#model/dates.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'

/** Times are kept in milliseconds, which no sum of money or goods comes near. */
const isTime = (value: unknown) => Number.isInteger(value) && String(value).length > 11

/** Of a choice its name: what is stored for it means nothing to people. */
const nameOfItem = (value: unknown, column?: Column): string | undefined =>
  column?.items?.find(({ _id }) => _id !== undefined && String(_id) === String(value))?.name

/** Missing values, and those that stand for none, are empty. */
export function cellOf(value: unknown, column?: Column): string | number | unknown[] {
  const name = nameOfItem(value, column)
  if (name !== undefined) return name
  if (!value) return ''
  if (isTime(value)) return formatDate(value, 'YYYY-MM-DD hh:mm:ss').data
  if (Array.isArray(value)) return value.map((one, at) => ` ${at + 1}.${partsOf(one, column).join(',')}`).join('')
  return typeof value === 'object' ? partsOf(value, column) : (value as string | number)
}

export const cellText = (value: unknown, column?: Column) => String(cellOf(value, column))

/** What spreadsheet programs would work out, and whoever typed it could make them fetch or send something. */
export const isFormula = (text: string) => /^\s*([=@]|[-+](?![\d.]*$))/.test(text)

/** In the order in which the form asks for them, where it does. */
function partsOf(value: unknown, column?: Column): unknown[] {
  if (!value || typeof value !== 'object') return [value]
  const asked = (column?.items ?? []).map(({ name }) => name).filter((name) => name in value)
  return asked.length ? asked.map((name) => (value as Doc)[name]) : Object.values(value)
}
