/**
 * The embedded database answers one query at a time. A user whose query has kept the others waiting lets them go first
 * with his next one, for ten times as long at most.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { pauses } from './pauses.ts'

interface Requester {
  who: string
  /** Milliseconds of his longest query or transaction, for which the others had to wait. */
  longestQuery: number
}

const requester = new AsyncLocalStorage<Requester>()
export const onBehalfOf = <T>(one: Requester, work: () => Promise<T>) => requester.run(one, work)

/** Milliseconds after which people notice that they wait. */
export const NOTICEABLE_WAIT = 100
/** A user who lets others go first waits until no query has come for this time. */
const QUIET = 12

export function queue() {
  let end: Promise<unknown> = Promise.resolve()
  let inside = 0
  /** The users who let others go first, and until when. */
  const givingWay = new Map<string, number>()

  async function letOthersPass(who: string) {
    for (let quiet = 0; quiet < QUIET && performance.now() < givingWay.get(who)!; quiet = inside ? 0 : quiet + 1)
      await new Promise((resolve) => setTimeout(resolve, 1))
    givingWay.delete(who)
  }

  function leave(one: Requester | undefined, began: number) {
    inside--
    const now = performance.now()
    for (const [who, until] of givingWay) if (until < now) givingWay.delete(who)
    if (!one) return
    one.longestQuery = Math.max(one.longestQuery, now - began)
    if (now - began > NOTICEABLE_WAIT) givingWay.set(one.who, now + 10 * (now - began))
  }

  return async <T>(work: () => Promise<T>): Promise<T> => {
    const one = requester.getStore()
    if (one && givingWay.has(one.who)) await letOthersPass(one.who)
    inside++
    // after a long query the server first receives other requests
    const pauseIfLong = end.then(pauses)
    const done = pauseIfLong.then(() => {
      const began = performance.now()
      return work().finally(() => leave(one, began))
    })
    end = done.catch(() => {}).then(async () => (await pauseIfLong)())
    return done
  }
}
