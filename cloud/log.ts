/** What the server says of its work, each line with its time. */
import { inspect } from 'node:util'
import { isOutOfReach } from './store/index.ts'

const MINUTE = 60_000
/** Characters of an error: some bring the whole statement along that has failed. */
const LONGEST = 4000

const time = () => new Date().toISOString()

export const log = (text: string) => console.info(`${time()} ${text}`)

/** When each kind of error was said last, and how often it has come since. */
const known = new Map<string, { said: number; count: number }>()

/** The same error is said once a minute, or whoever sends a faulty request again and again would fill the disk. */
export function logError(where: string, error: unknown) {
  const isLost = isOutOfReach(error)
  const kind = isLost ? 'lost' : placeOf(error)
  const { said, count } = known.get(kind) ?? { said: -Infinity, count: 0 }
  const isNews = performance.now() - said >= MINUTE
  known.set(kind, isNews ? { said: performance.now(), count: 0 } : { said, count: count + 1 })
  if (!isNews) return
  const { message, code } = (error ?? {}) as { message?: string; code?: string }
  if (isLost)
    return console.error(
      `${time()} The database can't be reached: ${message || code}. Questions that failed: ${count + 1}`,
    )
  const times = count ? ` (${count + 1} times)` : ''
  console.error(
    `${time()} ${where.slice(0, 200)}${times}`,
    inspect(error, { maxStringLength: LONGEST }).slice(0, LONGEST),
  )
}

/** Where in the code it arose; what it says may be a stranger's words. */
function placeOf(error: unknown) {
  const { stack = '', code = '' } = (error ?? {}) as { stack?: string; code?: unknown }
  return [code, ...stack.split('\n').filter((line) => /^ +at /.test(line))].join('\n').slice(0, LONGEST)
}
