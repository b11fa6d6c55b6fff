/** The order in which the embedded database, which does one thing at a time, serves those who ask. */
import { AsyncLocalStorage } from 'node:async_hooks'
import { breather } from './patience.ts'

/** Who asks; what the server does by itself is asked by nobody. */
const asker = new AsyncLocalStorage<string>()
export const askedBy = <T>(who: string, work: () => Promise<T>) => asker.run(who, work)

/** Milliseconds after which people notice that they wait. */
const NOTICED = 100
/** Nobody comes when nobody has come at so many looks: each request takes several steps from the door to here. */
const LOOKS = 12

/**
 * One after the other, and in between others come in. Whoever has kept them waiting lets them go first the next time,
 * unless that takes ten times as long.
 */
export function lane() {
  let end: Promise<unknown> = Promise.resolve()
  let inside = 0
  /** Who lets the others go first, and until when. */
  const owing = new Map<string, number>()

  async function letOthersPass(who: string) {
    for (let quiet = 0; quiet < LOOKS && performance.now() < owing.get(who)!; quiet = inside ? 0 : quiet + 1)
      await new Promise((resolve) => setTimeout(resolve, 1))
    owing.delete(who)
  }

  function leave(who: string | undefined, came: number) {
    inside--
    const now = performance.now()
    for (const [one, until] of owing) if (until < now) owing.delete(one)
    if (who && now - came > NOTICED) owing.set(who, now + 10 * (now - came))
  }

  return async <T>(work: () => Promise<T>): Promise<T> => {
    const who = asker.getStore()
    if (who && owing.has(who)) await letOthersPass(who)
    inside++
    const begun = end.then(breather)
    const done = begun.then(() => {
      const came = performance.now()
      return work().finally(() => leave(who, came))
    })
    end = done.catch(() => {}).then(async () => (await begun)())
    return done
  }
}
