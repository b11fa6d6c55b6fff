import { sql, type Database } from '#cloud/store/index.ts'

/** From here to the end of the transaction nobody else decides what depends on all of a company's records of a table. */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
