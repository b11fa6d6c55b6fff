import { inspect } from 'node:util'
import { isOutOfReach } from './store/index.ts'

const MINUTE = 60_000
/** The log cuts each error after this many characters: an error can contain the whole statement that has failed. */
const LONGEST_ERROR = 4000

const time = () => new Date().toISOString()

export const log = (text: string) => console.info(`${time()} ${text}`)

const loggedErrors = new Map<string, { loggedAt: number; unlogged: number }>()

/** Logs the same error once a minute: a stranger who repeats a faulty request must not fill the disk. */
export function logError(where: string, error: unknown) {
  const isLost = isOutOfReach(error)
  const kind = isLost ? 'lost' : placeOf(error)
  const { loggedAt, unlogged } = loggedErrors.get(kind) ?? { loggedAt: -Infinity, unlogged: 0 }
  const isDue = performance.now() - loggedAt >= MINUTE
  loggedErrors.set(kind, isDue ? { loggedAt: performance.now(), unlogged: 0 } : { loggedAt, unlogged: unlogged + 1 })
  if (!isDue) return
  const { message, code } = (error ?? {}) as { message?: string; code?: string }
  if (isLost)
    return console.error(
      `${time()} The database can't be reached: ${message || code}. Questions that failed: ${unlogged + 1}`,
    )
  const times = unlogged ? ` (${unlogged + 1} times)` : ''
  console.error(
    `${time()} ${where.slice(0, 200)}${times}`,
    inspect(error, { maxStringLength: LONGEST_ERROR }).slice(0, LONGEST_ERROR),
  )
}

/** The place in the code where the error arose, without the message, which may repeat what a stranger has sent. */
function placeOf(error: unknown) {
  const { stack = '', code = '' } = (error ?? {}) as { stack?: string; code?: unknown }
  return [code, ...stack.split('\n').filter((line) => /^ +at /.test(line))].join('\n').slice(0, LONGEST_ERROR)
}
