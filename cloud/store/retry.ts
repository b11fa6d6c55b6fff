import type { Database } from './types.ts'

const DEADLOCK = '40P01'
const MOST_TRIES = 5

/** A transaction that the database undoes to end a deadlock runs again: `work` must change nothing outside of it. */
export async function transactionWithRetry<T>(db: Database, work: (tx: Database) => Promise<T>): Promise<T> {
  for (let times = 1; ; times++)
    try {
      return await db.transaction(work)
    } catch (error) {
      if ((error as { code?: unknown } | undefined)?.code !== DEADLOCK || times === MOST_TRIES) throw error
    }
}
