/** Turns stored values into texts that users read, and typed texts into values, for every column type. */
import type { Column } from '#model/table.ts'
import { isEmpty, words } from './words.ts'
import type { Reading } from './words.ts'

const files = import.meta.glob<Reading>('./*/reading.ts', { eager: true, import: 'default' })

const textReading: Reading = { text: words, value: (text) => text }

export const readingOf = ({ type }: Column) => files[`./${type}/reading.ts`] ?? textReading

export const textOf = (value: unknown, column: Column) => (isEmpty(value) ? '' : readingOf(column).text(value, column))

/** Whether the user can type the value as one text, as in a cell of the sheet. */
export function canBeTyped(column: Column) {
  const { value, hasSeveralInputs } = readingOf(column)
  return value !== undefined && !hasSeveralInputs
}

/** Returns undefined if the column cannot hold the typed or pasted text. */
export function valueOf(text: string, column: Column) {
  const { value } = readingOf(column)
  if (!value) return undefined
  return text === '' ? '' : value(text, column)
}

/** How many letters the field takes; undefined without a limit. A stored text that is longer stays whole. */
export function maxLengthOf(column: Column, stored: unknown): number | undefined {
  const most = Number(column.maxlength || readingOf(column).mostCharacters || -1)
  return most < 0 ? undefined : Math.max(most, String(stored ?? '').length)
}
