/** What the server says of its work, each line with its time. */
import { isOutOfReach } from './store/index.ts'

const MINUTE = 60_000

const time = () => new Date().toISOString()

export const log = (text: string) => console.info(`${time()} ${text}`)

let lost = 0
let saidLost = -MINUTE

/** A database that is lost fails every request: it is said once a minute. */
export function logError(where: string, error: unknown) {
  if (!isOutOfReach(error)) return console.error(`${time()} ${where}`, error)
  lost++
  if (performance.now() - saidLost < MINUTE) return
  const { message, code } = error as { message?: string; code?: string }
  console.error(`${time()} The database can't be reached: ${message || code}. Questions that failed: ${lost}`)
  lost = 0
  saidLost = performance.now()
}
