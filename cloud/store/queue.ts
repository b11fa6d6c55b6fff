/**
 * The embedded database answers one query at a time. So a user whose query took long lets others go first: his next
 * query waits until the database has nothing else to do, but at most ten times as long as the long query took.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { pauses } from './pauses.ts'

interface Requester {
  who: string
  /** Milliseconds of his longest query or transaction, for `limits/requests.ts`. */
  longestQuery: number
}

const requester = new AsyncLocalStorage<Requester>()
export const onBehalfOf = <T>(user: Requester, work: () => Promise<T>) => requester.run(user, work)

/** Milliseconds after which people notice that they wait. */
export const NOTICEABLE_WAIT = 100
/** A user who lets others go first waits until no query has come for this time. */
const QUIET = 12

export function queue() {
  let lastQuery: Promise<unknown> = Promise.resolve()
  let queryCount = 0
  /** The users who let others go first, and until when. */
  const givingWay = new Map<string, number>()

  async function letOthersPass(who: string) {
    let quiet = 0
    while (quiet < QUIET && performance.now() < givingWay.get(who)!) {
      await new Promise((resolve) => setTimeout(resolve, 1))
      quiet = queryCount ? 0 : quiet + 1
    }
    givingWay.delete(who)
  }

  function endQuery(user: Requester | undefined, began: number) {
    queryCount--
    const now = performance.now()
    for (const [who, until] of givingWay) if (until < now) givingWay.delete(who)
    if (!user) return
    user.longestQuery = Math.max(user.longestQuery, now - began)
    if (now - began > NOTICEABLE_WAIT) givingWay.set(user.who, now + 10 * (now - began))
  }

  return async <T>(work: () => Promise<T>): Promise<T> => {
    const user = requester.getStore()
    if (user && givingWay.has(user.who)) await letOthersPass(user.who)
    queryCount++
    // after a long query the server first receives other requests
    const pauseIfLong = lastQuery.then(pauses)
    const done = pauseIfLong.then(() => {
      const began = performance.now()
      return work().finally(() => endQuery(user, began))
    })
    lastQuery = done.catch(() => {}).then(async () => (await pauseIfLong)())
    return done
  }
}
