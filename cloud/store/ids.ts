import { randomBytes } from 'node:crypto'
import { now } from '#model/clock.ts'

let last = 0

/** A new record's id: 24 hexadecimal digits, which rise also within a millisecond, so that lists keep their order. */
export function newId(): string {
  last = Math.max(last + 1, now() * 0x100)
  return last.toString(16).padStart(14, '0') + randomBytes(5).toString('hex')
}
