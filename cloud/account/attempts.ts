/** Slows down whoever tries again and again, in all server processes alike. */
import { DAY, now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { insert, lockRows, remove, sql, update, type Database } from '#cloud/store/index.ts'

export const ATTEMPTS = 'attempts'

export interface Limit {
  key: string
  /** So many tries a day cost nothing; each further one doubles the wait. */
  free: number
  /** Longest wait in seconds. */
  longest: number
}

/** However many have tried before, one slip a day locks nobody out; nor does a clock that was ahead. */
const isOfToday = ({ since = 0 }: Doc) => Math.abs(now() - since) < DAY

/**
 * Counts a try before it is made, so that many at once count as many. Tells the seconds to wait before the next one;
 * with 0 the try may go on.
 */
export async function countTry(db: Database, limits: Limit[]): Promise<number> {
  return db.transaction(async (tx) => {
    const tries = []
    // in the order in which they are taken back
    for (const { key, free, longest } of limits.toSorted((a, b) => (a.key < b.key ? -1 : 1))) {
      await tx.query(sql`select pg_advisory_xact_lock(hashtext(${key}))`)
      const [before] = await lockRows(tx, ATTEMPTS, [key])
      const rest = before ? Math.ceil((before.until - now()) / 1000) : 0
      if (rest > 0 && rest <= longest) return rest
      const { since, count: earlier } = before && isOfToday(before) ? before : { since: now(), count: 0 }
      const count = earlier + 1
      const wait = count > free ? Math.min(longest, 2 ** Math.min(count - free, 20)) : 0
      tries.push({ before, record: { _id: key, count, since, until: wait && now() + wait * 1000 } })
    }
    for (const { before, record } of tries) {
      if (before) await update(tx, ATTEMPTS, { _id: record._id }, record)
      else await insert(tx, ATTEMPTS, [record])
    }
    return 0
  })
}

/** The try was good and does not count; nor do the slips before it that `own` has counted, if that is given. */
export async function takeBackTry(db: Database, shared: string[], own?: string) {
  await db.transaction(async (tx) => {
    const counted = await lockRows(tx, ATTEMPTS, own ? [own, ...shared] : shared)
    const slips = counted.find(({ _id }) => _id === own)?.count ?? 1
    for (const { _id, count } of counted)
      await update(tx, ATTEMPTS, { _id }, { count: Math.max(0, count - slips), until: 0 })
  })
}

export const clearOldTries = (db: Database) =>
  remove(db, ATTEMPTS, { $or: [{ since: { $lt: now() - DAY } }, { since: null }] })
