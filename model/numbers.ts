/**
 * The numbers and codes by which people find a record. Each rule lists candidates, the best first. A form shows the
 * first; when it is saved, the server gives the first that no stored record has.
 */
import { generators } from './check/generators.ts'
import { chinaParts } from './clock.ts'
import type { Doc } from './request.ts'
import type { Column } from './table.ts'

/** A new record's field that names the fields whose numbers the form made: those may still change when it is stored. */
export const GENERATED_KEY = 'form_numbers'

/** Every way to give a number, by its name among a column's checks. */
export type NumberGenerator = keyof typeof generators

const isGenerator = (name: string): name is NumberGenerator => Object.hasOwn(generators, name)

/** The call by which a column gets its number, if it gets one. */
export const numberingOf = ({ funs = [] }: Column) =>
  funs.flatMap(({ name, param }) => (isGenerator(name) ? [{ name, param }] : []))[0]

/** The number that a new record would get now, and whether it has what such numbers are made of. */
export interface NextNumber {
  number?: string
  isMade: boolean
}

/** The value by which the database finds records: a column that ignores zeros holds 0101 as the number 101. */
export const valueToFind = ({ ignoresZeros }: Pick<Column, 'ignoresZeros'>, value: unknown) =>
  ignoresZeros && /^\d+$/.test(String(value)) ? Number(value) : value

/** The refusal of a value that another record has already. */
export const repeatMessage = ({ title }: Pick<Column, 'title'>, value: unknown) => `${title} ${value} 已存在，不能重复`

/** Punches and staff name each other by job numbers, which machines may write without the zeros in front. */
export function jobNumberOf({ jobNum }: Doc) {
  const number = String(jobNum ?? '').trim()
  return /^\d+$/.test(number) ? number.replace(/^0+(?=\d)/, '') : number
}

const FIRST_NUMBER = 1001

/**
 * SPCK25061001: the initials of the table's name, year and month, and a sequence that runs on across months and years.
 * `newest` is the highest number of the table.
 */
export function* documentNumbers(initials: string, newest: unknown, time: number): Generator<string, never> {
  const { year, month } = chinaParts(time)
  const prefix = initials + twoDigits(year) + twoDigits(month)
  // the table may have had another name when the newest number was made, and people type numbers of their own
  const last = Number(/\d{4}(\d{4,9})$/.exec(String(newest ?? ''))?.[1] ?? 0)
  for (let sequence = Math.max(last + 1, FIRST_NUMBER); ; sequence++) yield prefix + sequence
}

/** ABC01-1005: the code of a customer or supplier, and a number after the records that name them already. */
export function* partnerNumbers(code: string, count: number): Generator<string, never> {
  for (let sequence = FIRST_NUMBER + count; ; sequence++) yield `${code}-${sequence}`
}

/** 1001 for a length of 4; 101 without a length. */
export function* staffNumbers(length?: unknown): Generator<string, never> {
  const digits = Math.min(Number(length) || 3, 6)
  for (let number = 10 ** (digits - 1) + 1; ; number++) yield String(number)
}

/** Letters and digits that are hard to mistake for one another. */
const SYMBOLS = '012356789ABCDEFGHJKLMNPQRSTUVWXYZ'

/** SCB0, SCB1 ... SCBZ, SC0Z ...: initials filled up to a length, then changed from the end; the first letter stays. */
export function letterCodes(initials: string, length: number): string[] {
  const code = [...initials.padEnd(length, '0')]
  const codes = [code.join('')]
  for (let place = length - 1; place > 0; place--) {
    for (const symbol of SYMBOLS) {
      code[place] = symbol
      codes.push(code.join(''))
    }
  }
  return [...new Set(codes)]
}

const MOST_LONGER = 5

/** The codes of this length, then longer ones for when all of these are taken. A code of one letter gets no longer. */
export function* codeLists(initials: string, length: number): Generator<string[]> {
  for (let more = 0; more <= (length > 1 ? MOST_LONGER : 0); more++) yield letterCodes(initials, length + more)
}

const twoDigits = (value: number) => String(value % 100).padStart(2, '0')
