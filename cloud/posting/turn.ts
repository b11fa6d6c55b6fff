import { sql, type Database } from '#cloud/store/index.ts'

/**
 * Transactions that call this for the same table and company run one after another. Otherwise two users who save at the
 * same moment could get the same number.
 */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
