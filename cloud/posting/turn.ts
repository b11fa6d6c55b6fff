import { sql, type Database } from '#cloud/store/index.ts'

/** Other requests wait here until this transaction ends: so no two of them give out the same number, for example. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
