import type { Database } from './types.ts'

const DEADLOCK = '40P01'
const MOST = 5

/**
 * Two who change the same records in different order wait for each other, until the database undoes all that one of
 * them has done: he begins anew. So `work` leaves nothing outside its transaction.
 */
export async function transactionWithRetry<T>(db: Database, work: (tx: Database) => Promise<T>): Promise<T> {
  for (let times = 1; ; times++)
    try {
      return await db.transaction(work)
    } catch (error) {
      if ((error as { code?: unknown } | undefined)?.code !== DEADLOCK || times === MOST) throw error
    }
}
