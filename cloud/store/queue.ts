/** The order in which the embedded database, which does one thing at a time, serves those who ask. */
import { AsyncLocalStorage } from 'node:async_hooks'
import { pauses } from './pauses.ts'

export interface Asking {
  who: string
  /** Milliseconds for which he has kept the others waiting without a break. */
  held: number
}

/** Who asks; what the server does by itself is asked by nobody. */
const asker = new AsyncLocalStorage<Asking>()
export const onBehalfOf = <T>(asking: Asking, work: () => Promise<T>) => asker.run(asking, work)

/** Milliseconds after which people notice that they wait. */
export const NOTICED = 100
/** Nobody comes when nobody has come at so many looks: each request takes several steps from the door to here. */
const LOOKS = 12

/**
 * One after the other, and in between others come in. Whoever has kept them waiting lets them go first the next time,
 * unless that takes ten times as long.
 */
export function queue() {
  let end: Promise<unknown> = Promise.resolve()
  let inside = 0
  /** Who lets the others go first, and until when. */
  const owing = new Map<string, number>()

  async function letOthersPass(who: string) {
    for (let quiet = 0; quiet < LOOKS && performance.now() < owing.get(who)!; quiet = inside ? 0 : quiet + 1)
      await new Promise((resolve) => setTimeout(resolve, 1))
    owing.delete(who)
  }

  function leave(asking: Asking | undefined, came: number) {
    inside--
    const now = performance.now()
    for (const [one, until] of owing) if (until < now) owing.delete(one)
    if (!asking) return
    asking.held = Math.max(asking.held, now - came)
    if (now - came > NOTICED) owing.set(asking.who, now + 10 * (now - came))
  }

  return async <T>(work: () => Promise<T>): Promise<T> => {
    const asking = asker.getStore()
    if (asking && owing.has(asking.who)) await letOthersPass(asking.who)
    inside++
    const begun = end.then(pauses)
    const done = begun.then(() => {
      const came = performance.now()
      return work().finally(() => leave(asking, came))
    })
    end = done.catch(() => {}).then(async () => (await begun)())
    return done
  }
}
