import { sql, type Database } from '#cloud/store/index.ts'

/** Other calls for this table and company wait until the transaction ends: no two store the same number or name. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
