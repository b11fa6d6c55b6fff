/** Slows down whoever tries again and again, in all server processes alike. */
import { now } from '#model/clock.ts'
import { insert, lockRows, remove, sql, update, type Database } from '#cloud/store/index.ts'

export const ATTEMPTS = 'attempts'

export interface Limit {
  key: string
  /** So many tries cost nothing; each further one doubles the wait. */
  free: number
  /** Longest wait in seconds. */
  longest: number
}

const FORGOTTEN = 24 * 3600_000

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
      if (before && before.until > now()) return Math.ceil((before.until - now()) / 1000)
      const count = before && before.at > now() - FORGOTTEN ? before.count + 1 : 1
      const wait = count > free ? Math.min(longest, 2 ** Math.min(count - free, 20)) : 0
      tries.push({ before, record: { _id: key, count, at: now(), until: wait && now() + wait * 1000 } })
    }
    for (const { before, record } of tries) {
      if (before) await update(tx, ATTEMPTS, { _id: record._id }, record)
      else await insert(tx, ATTEMPTS, [record])
    }
    return 0
  })
}

/** The try was good and does not count. */
export async function takeBackTry(db: Database, keys: string[]) {
  await db.transaction(async (tx) => {
    for (const { _id, count } of await lockRows(tx, ATTEMPTS, keys))
      await update(tx, ATTEMPTS, { _id }, { count: Math.max(0, count - 1), until: 0 })
  })
}

export const clearOldTries = (db: Database) => remove(db, ATTEMPTS, { at: { $lt: now() - FORGOTTEN } })
