import { sql, type Database } from '#cloud/store/index.ts'

/** One transaction at a time decides what depends on all records of a company's table, as the next number does. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
