/** Prepares the database for the first request: collections, accounts, the trial company, shared documents. */
import { clearOldTries } from '#cloud/account/attempts.ts'
import type { Settings } from '#cloud/settings.ts'
import { ensureCollections, forgetOldKeys, sql, type Database } from '#cloud/store/index.ts'
import { ensureAccounts } from './accounts.ts'
import { allCollections } from './collections.ts'
import { ensureDemoCompany } from './demo.ts'
import { writeSharedDocuments } from './documents.ts'

export async function prepare(db: Database, settings: Settings) {
  await ensureCollections(db, allCollections())
  // several server processes may start at the same time on one database
  await db.transaction(async (tx) => {
    await tx.query(sql`select pg_advisory_xact_lock(hashtext('start'))`)
    await ensureAccounts(tx, settings)
    await ensureDemoCompany(tx, settings)
    await writeSharedDocuments(tx)
  })
  await clearOldTries(db)
  await forgetOldKeys(db)
}
