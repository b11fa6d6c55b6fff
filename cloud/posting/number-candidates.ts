/** Possible numbers and codes of a new record, the best first. The record gets the first that is free. */
import { chinaParts } from '#model/clock.ts'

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

/** Begins with 1001 for a length of 4, and with 101 without a length. */
export function* staffNumbers(length?: unknown): Generator<string, never> {
  const digits = Math.min(Number(length) || 3, 6)
  for (let number = 10 ** (digits - 1) + 1; ; number++) yield String(number)
}

/** The symbols of codes: no I and O, which look like digits, and no 4. */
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

/** Codes of this length; when all are taken, longer ones. A single-letter code never gets longer. */
export function* codeLists(initials: string, length: number): Generator<string[]> {
  for (let more = 0; more <= (length > 1 ? MOST_LONGER : 0); more++) yield letterCodes(initials, length + more)
}

const twoDigits = (value: number) => String(value % 100).padStart(2, '0')
