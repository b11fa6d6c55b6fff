import type { Database } from './types.ts'

const DEADLOCK = '40P01'
const MOST_TRIES = 5

/** Runs `work` again if the database has undone it to end a deadlock. Variables that `work` changes are not reset. */
export async function transactionWithRetry<T>(db: Database, work: (tx: Database) => Promise<T>): Promise<T> {
  for (let times = 1; ; times++)
    try {
      return await db.transaction(work)
    } catch (error) {
      if ((error as { code?: unknown } | undefined)?.code !== DEADLOCK || times === MOST_TRIES) throw error
    }
}
