import { sql, type Database } from '#cloud/store/index.ts'

/** Until this transaction ends, others that call this for the table and company wait: no two take the same number. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
