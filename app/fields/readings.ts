/** Turns values into what users read, and typed texts into values, by the `reading.ts` of each column type. */
import type { Column } from '#model/table.ts'
import { isEmpty, words } from './words.ts'
import type { Reading } from './words.ts'

const files = import.meta.glob<Reading>('./*/reading.ts', { eager: true, import: 'default' })

const usual: Reading = { text: words, value: (text) => text }

export const readingOf = ({ type }: Column) => files[`./${type}/reading.ts`] ?? usual

export const textOf = (value: unknown, column: Column) => (isEmpty(value) ? '' : readingOf(column).text(value, column))

/** Whether the user can type this column's value as one text, as in a cell of the sheet. */
export function takesWords(column: Column) {
  const { value, inFields } = readingOf(column)
  return value !== undefined && !inFields
}

/** The value that a typed or pasted text means in this column. Undefined if the column cannot take it. */
export function valueOf(text: string, column: Column) {
  const { value } = readingOf(column)
  return text === '' ? value && '' : value?.(text, column)
}

/** How many characters the user can type; undefined is no limit. A longer text that is stored already stays whole. */
export function mostIn(column: Column, stored: unknown): number | undefined {
  const most = Number(column.maxlength || readingOf(column).most || -1)
  return most < 0 ? undefined : Math.max(most, String(stored ?? '').length)
}
