import { isNumeric, plain } from '#model/amount.ts'
import type { Column } from '#model/table.ts'

/**
 * How the app shows values of a column type: on cards, in the sheet, in files and on paper. Each type whose values are
 * not just texts describes this in its `reading.ts`. Pages without a form load only that file, and not the controls.
 */
export interface Reading {
  text: (value: any, column: Column) => string
  /** The value for a typed or pasted text. Undefined if the column cannot hold it. */
  value?: (text: string, column: Column) => unknown
  /** A form has several inputs for this value. In a cell of the sheet the user can't type it, but can paste a text. */
  hasSeveralInputs?: boolean
  /** The limit for what the user types, unless the column has its own. -1 means no limit. */
  mostCharacters?: number
  /** The filter for searches, if it is not the text itself. */
  find?: (text: string, column: Column) => unknown
  /** The number by which the sheet sorts, if it does not sort by the text. */
  order?: (value: any) => number
}

export const isEmpty = (value: unknown) => value === '' || value === undefined || value === null

/** Lists and records become a line of words. Numbers never have an exponent. */
export function words(value: unknown): string {
  if (isEmpty(value)) return ''
  if (typeof value === 'number') return isNumeric(value) ? plain(value) : ''
  if (typeof value !== 'object') return String(value)
  return Object.values(value as object)
    .map(words)
    .filter(Boolean)
    .join(' ')
}

/** For lists: users read only the number of entries, such as "3条". */
export const entryCount = (unit: string): Reading => ({
  text: (value) => (Array.isArray(value) && value.length ? `${value.length}${unit}` : ''),
})
