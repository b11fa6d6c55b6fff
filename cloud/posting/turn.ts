import { sql, type Database } from '#cloud/store/index.ts'

/**
 * Lets one transaction at a time go on for a table and company. Others that call this wait until it has ended: so two
 * users who save at the same moment don't get the same number.
 */
export const waitForTurn = (tx: Database, tbname: string, gid: string) =>
  tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, gid])}::text, 0))`)
