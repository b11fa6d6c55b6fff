/** Waits for a back end that did not answer: ever longer, or until anything gets through to it. */
import { now } from '#model/clock.ts'
import { on } from '#app/kit/bus.ts'
import { call, CloudError, isRefused } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { networkType } from '#app/kit/phone.ts'

/** A server that is started anew is back after a moment. */
const PAUSES = [1000, 3000, 5000, 10_000]
const SELDOM = 30_000
/** From then on whoever waits is told so. */
const LONG = 15_000

/** Word of a few lines that has no answer by then has got lost, though its request may go on. */
const LOST = 15_000

export function ask<Reply>(name: string, payload: unknown): Promise<Reply> {
  let stop = () => {}
  const lost = new Promise<never>((_, reject) => {
    stop = later(LOST, () => reject(new CloudError('连接超时', 0)))
  })
  return Promise.race([call<Reply>(name, payload), lost]).finally(stop)
}

const waiting = new Set<() => void>()

/** Ends early, resolving true, at any sign that the back end can be reached. */
export const pause = (ms: number) =>
  new Promise<boolean>((resolve) => {
    const end = (isSign: boolean) => {
      stop()
      waiting.delete(hurried)
      resolve(isSign)
    }
    const hurried = () => end(true)
    const stop = later(ms, () => end(false))
    waiting.add(hurried)
  })

/** Between two tries, after so many that failed in a row. Resolves how many count now: a sign is a new beginning. */
export const rest = async (failed: number) => ((await pause(PAUSES[failed - 1] ?? SELDOM)) ? 0 : failed)

/** Whether the user should hear by now that what has failed since then takes its time. */
export const isLong = (since: number) => networkType() === 'none' || now() - since >= LONG

/** There is such a sign: whoever waits tries again at once. */
export const hurry = () => [...waiting].forEach((hurried) => hurried())
on('inReach', hurry)

/** What has not arrived, came at a bad time or was too much at once may be sent again; any other answer ends the matter. */
export const isFinal = ({ status }: CloudError) => isRefused(status) && ![401, 408, 429].includes(status)
