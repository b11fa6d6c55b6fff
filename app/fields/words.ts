/** Any value as words, and what a column type says of its own. */
import { isNumeric, plain } from '#model/amount.ts'
import type { Column } from '#model/table.ts'

/**
 * How a type's values read, in the `reading.ts` of its folder: on cards, in the sheet, in files and on paper alike. A
 * type without one reads as it is stored. Kept apart from the type's controls, so that who only shows records does not
 * load them.
 */
export interface Reading {
  text: (value: any, column: Column) => string
  /** What a typed or pasted text becomes. Undefined when it means nothing here; without it no text does. */
  value?: (text: string, column: Column) => unknown
  /** On forms and in the sheet it has several fields: words in one piece come from other programs only. */
  inFields?: boolean
  /** So many characters go into the field, unless its column says otherwise; a negative number is no limit. */
  most?: number
  /** What a search for these words asks of the field; without it they stand there as they are stored. */
  find?: (text: string, column: Column) => unknown
  /** By what records are put in order; without it by how they read. */
  order?: (value: any) => number
}

export const isEmpty = (value: unknown) => value === '' || value === undefined || value === null

/** Lists and records as a line of words; numbers never with an exponent. */
export function words(value: unknown): string {
  if (isEmpty(value)) return ''
  if (typeof value === 'number') return isNumeric(value) ? plain(value) : ''
  if (typeof value !== 'object') return String(value)
  return Object.values(value as object)
    .map(words)
    .filter(Boolean)
    .join(' ')
}

/** For lists of records or files, which are only counted. */
export const counted = (unit: string): Reading => ({
  text: (value) => (Array.isArray(value) && value.length ? `${value.length}${unit}` : ''),
})
