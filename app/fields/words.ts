import { isNumeric, plain } from '#model/amount.ts'
import type { Column } from '#model/table.ts'

/**
 * How the values of a type read on cards, in the sheet, in files and on paper: `reading.ts` in the folder of the type.
 * It stands apart from the controls, which pages without a form do not load.
 */
export interface Reading {
  text: (value: any, column: Column) => string
  /** The value of a text that the user has typed or pasted. Undefined if the text means nothing here. */
  value?: (text: string, column: Column) => unknown
  /** The user fills in several fields for this value. As one text it comes only from another program, by pasting. */
  inFields?: boolean
  /** How many characters the user can type, unless the column has its own limit. A negative number is no limit. */
  most?: number
  /** The server's filter for records that read like this text. Without it the text itself is looked for. */
  find?: (text: string, column: Column) => unknown
  /** The number by which the sheet sorts this value. Without it the sheet sorts by the words. */
  order?: (value: any) => number
}

export const isEmpty = (value: unknown) => value === '' || value === undefined || value === null

/** Any value as a text: lists and records become a line of words, and numbers never have an exponent. */
export function words(value: unknown): string {
  if (isEmpty(value)) return ''
  if (typeof value === 'number') return isNumeric(value) ? plain(value) : ''
  if (typeof value !== 'object') return String(value)
  return Object.values(value as object)
    .map(words)
    .filter(Boolean)
    .join(' ')
}

/** For lists of records or files, of which users read only the number, such as "3条". */
export const counted = (unit: string): Reading => ({
  text: (value) => (Array.isArray(value) && value.length ? `${value.length}${unit}` : ''),
})
