import { randomBytes } from 'node:crypto'
import { now } from '#model/clock.ts'

let last = 0

/**
 * A new record's id: 24 hexadecimal digits that rise with time, so that records of the same moment keep the order in
 * which they were made.
 */
export function newId(): string {
  last = Math.max(last + 1, now() * 0x100)
  return last.toString(16).padStart(14, '0') + randomBytes(5).toString('hex')
}
