/** Numbers and codes for new records. Each rule lists candidates: the server gives the first that is free. */
import { generators } from './check/generators.ts'
import { chinaParts } from './clock.ts'
import type { Doc } from './request.ts'
import type { Column } from './table.ts'

/** Sent with a new record: the fields whose numbers the form has made. Those may still change when it is stored. */
export const GENERATED_KEY = 'form_numbers'

export type NumberGenerator = keyof typeof generators

const isGenerator = (name: string): name is NumberGenerator => Object.hasOwn(generators, name)

export const numberingOf = ({ funs = [] }: Column) =>
  funs.flatMap(({ name, param }) => (isGenerator(name) ? [{ name, param }] : []))[0]

/** The number for a new record. `isMade` is false while the record lacks what its number is made of. */
export interface NextNumber {
  number?: string
  isMade: boolean
}

/** For searches: a column that ignores zeros holds 0101 as the number 101. */
export const valueToFind = ({ ignoresZeros }: Pick<Column, 'ignoresZeros'>, value: unknown) =>
  ignoresZeros && /^\d+$/.test(String(value)) ? Number(value) : value

export const repeatMessage = ({ title }: Pick<Column, 'title'>, value: unknown) => `${title} ${value} 已存在，不能重复`

/** Punches refer to staff by job numbers, which some machines write without the zeros in front. */
export function jobNumberOf({ jobNum }: Doc) {
  const number = String(jobNum ?? '').trim()
  return /^\d+$/.test(number) ? number.replace(/^0+(?=\d)/, '') : number
}

const FIRST_NUMBER = 1001

/** SPCK25061001: initials of the table, year, month, and a sequence that runs on from the `newest` number. */
export function* documentNumbers(initials: string, newest: unknown, time: number): Generator<string, never> {
  const { year, month } = chinaParts(time)
  const prefix = initials + twoDigits(year) + twoDigits(month)
  // the newest number may have other initials, if the table was renamed, or be one that a user has typed
  const last = Number(/\d{4}(\d{4,9})$/.exec(String(newest ?? ''))?.[1] ?? 0)
  for (let sequence = Math.max(last + 1, FIRST_NUMBER); ; sequence++) yield prefix + sequence
}

/** ABC01-1005: the code of a customer or supplier, and a sequence. `count` is how many records he has already. */
export function* partnerNumbers(code: string, count: number): Generator<string, never> {
  for (let sequence = FIRST_NUMBER + count; ; sequence++) yield `${code}-${sequence}`
}

/** 1001 for a length of 4; 101 without a length. */
export function* staffNumbers(length?: unknown): Generator<string, never> {
  const digits = Math.min(Number(length) || 3, 6)
  for (let number = 10 ** (digits - 1) + 1; ; number++) yield String(number)
}

/** Without letters and digits that are easily mistaken for others. */
const SYMBOLS = '012356789ABCDEFGHJKLMNPQRSTUVWXYZ'

/** SCB0, SCB1 … SCBZ, SC0Z …: initials filled up to a length, then changed from the end. The first letter stays. */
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

/** Codes of this length, then longer ones for when all of these are taken. A single letter gets no longer. */
export function* codeLists(initials: string, length: number): Generator<string[]> {
  for (let more = 0; more <= (length > 1 ? MOST_LONGER : 0); more++) yield letterCodes(initials, length + more)
}

const twoDigits = (value: number) => String(value % 100).padStart(2, '0')
