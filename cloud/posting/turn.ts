import { sql, type Database } from '#cloud/store/index.ts'

/** Other requests for this table and company wait here until the transaction ends: no two give out the same number. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
