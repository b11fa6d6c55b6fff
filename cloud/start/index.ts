/** Makes the collections, accounts and the trial company that are missing, and writes the shared documents anew. */
import { clearOldTries } from '#cloud/account/attempts.ts'
import type { Settings } from '#cloud/settings.ts'
import { ensureCollections, forgetOldSaveKeys, sql, type Database } from '#cloud/store/index.ts'
import { ensureAccounts } from './accounts.ts'
import { allCollections } from './collections.ts'
import { ensureDemoCompany } from './demo.ts'
import { replaceSharedDocuments } from './documents.ts'

export async function prepare(db: Database, settings: Settings) {
  await ensureCollections(db, allCollections())
  // several server processes may start at the same time on one database
  await db.transaction(async (tx) => {
    await tx.query(sql`select pg_advisory_xact_lock(hashtext('start'))`)
    await ensureAccounts(tx, settings)
    await ensureDemoCompany(tx, settings)
    await replaceSharedDocuments(tx)
  })
  await clearOldTries(db)
  await forgetOldSaveKeys(db)
}
