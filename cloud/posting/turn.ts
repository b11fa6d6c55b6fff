import { sql, type Database } from '#cloud/store/index.ts'

/** Others wait here until this transaction ends: it decides what depends on the whole table, as the next number. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
