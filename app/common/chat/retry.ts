/** Decides how soon the chat repeats a request that got no answer. */
import { now } from '#model/clock.ts'
import { on } from '#app/kit/bus.ts'
import { call, CloudError, isRefused } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { networkType } from '#app/kit/phone.ts'

/** The first pauses between two tries are short, since a server that is started anew is soon back. */
const PAUSES = [1000, 3000, 5000, 10_000]
const LAST_PAUSE = 30_000
/** After this time without an answer the chat marks its messages as not sent yet. */
const LONG_OUTAGE = 15_000

/** The server answers the chat sooner than this, or not at all. Without this limit the app would wait for a minute. */
const TIME_OUT = 15_000

export function askServer<Reply>(name: string, payload: unknown): Promise<Reply> {
  let stop = () => {}
  const lost = new Promise<never>((_, reject) => {
    stop = later(TIME_OUT, () => reject(new CloudError('连接超时', 0)))
  })
  return Promise.race([call<Reply>(name, payload), lost]).finally(stop)
}

const waitingRequests = new Set<() => void>()

/** Returns true as soon as the server answers another request of the chat, or false after `ms` milliseconds. */
export const waitForServer = (ms: number) =>
  new Promise<boolean>((resolve) => {
    const end = (hasReplied: boolean) => {
      stop()
      waitingRequests.delete(onReply)
      resolve(hasReplied)
    }
    const onReply = () => end(true)
    const stop = later(ms, () => end(false))
    waitingRequests.add(onReply)
  })

/** Waits longer after each failure. Returns the count of failures: 0 if the server has answered meanwhile. */
export const waitToRetry = async (failed: number) =>
  (await waitForServer(PAUSES[failed - 1] ?? LAST_PAUSE)) ? 0 : failed

export const isLongOutage = (firstFailure: number) => networkType() === 'none' || now() - firstFailure >= LONG_OUTAGE

/** Called when the server has answered a request: all waiting requests are sent again at once. */
export const retryNow = () => [...waitingRequests].forEach((onReply) => onReply())
on('serverIsBack', retryNow)

/** Whether the server refuses for good: 401 only asks for a new sign-in, 408 and 429 mean that it is busy. */
export const isFinal = ({ status }: CloudError) => isRefused(status) && ![401, 408, 429].includes(status)
