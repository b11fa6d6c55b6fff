/** Limits tries, for example to sign in: a few are free each day, and after each further one the wait doubles. */
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { insert, lockRows, remove, sql, update, type Database } from '#cloud/store/index.ts'

export const ATTEMPTS = 'attempts'

interface Limit {
  /** Names the tries that are counted together, for example all sign-ins from one network. */
  key: string
  freeTries: number
  maxSeconds: number
}

/** Tries count for a day. A date more than a day ahead comes from a clock that was wrong: those tries don't count. */
const isOfToday = ({ since = 0 }: Doc) => Math.abs(now() - since) < DAY

/** Called before each try, so that tries at the same time all count. Returns the seconds that the user has to wait. */
export async function countTry(db: Database, limits: Limit[]): Promise<number> {
  return db.transaction(async (tx) => {
    const tries = []
    // sorted, since two requests that lock the same keys crosswise would wait for each other
    for (const { key, freeTries, maxSeconds } of limits.toSorted((a, b) => (a.key < b.key ? -1 : 1))) {
      await tx.query(sql`select pg_advisory_xact_lock(hashtext(${key}))`)
      const [stored] = await lockRows(tx, ATTEMPTS, [key])
      const secondsLeft = stored ? Math.ceil((stored.until - now()) / 1000) : 0
      if (secondsLeft > 0 && secondsLeft <= maxSeconds) return secondsLeft
      const { since, count: earlier } = stored && isOfToday(stored) ? stored : { since: now(), count: 0 }
      const count = earlier + 1
      const wait = count > freeTries ? Math.min(maxSeconds, 2 ** Math.min(count - freeTries, 20)) : 0
      tries.push({ stored, record: { _id: key, count, since, until: wait && now() + wait * 1000 } })
    }
    for (const { stored, record } of tries) {
      if (stored) await update(tx, ATTEMPTS, { _id: record._id }, record)
      else await insert(tx, ATTEMPTS, [record])
    }
    return 0
  })
}

/**
 * Lowers each of the `shared` counts by 1. If `andFailuresIn` names the user's own count, all his tries are taken back:
 * when his own count is 3, that count and the shared ones fall by 3.
 */
export async function takeBackTry(
  db: Database,
  shared: string[],
  { andFailuresIn: own }: { andFailuresIn?: string } = {},
) {
  await db.transaction(async (tx) => {
    const counted = await lockRows(tx, ATTEMPTS, own ? [own, ...shared] : shared)
    const tries = counted.find(({ _id }) => _id === own)?.count ?? 1
    for (const { _id, count } of counted)
      await update(tx, ATTEMPTS, { _id }, { count: Math.max(0, count - tries), until: 0 })
  })
}

export const clearOldTries = (db: Database) =>
  remove(db, ATTEMPTS, { $or: [{ since: { $lt: now() - DAY } }, { since: null }] })
