import { randomBytes } from 'node:crypto'
import { now } from '#model/clock.ts'

let last = 0

/** A new record's id has 24 hexadecimal digits. It is greater than the one before, so that lists keep their order. */
export function newId(): string {
  last = Math.max(last + 1, now() * 0x100)
  return last.toString(16).padStart(14, '0') + randomBytes(5).toString('hex')
}
