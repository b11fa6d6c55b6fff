/** Opens the books in the data folder or on a PostgreSQL server. Tells the operator if he has named the wrong place. */
import { existsSync, writeFileSync } from 'node:fs'
import { ACCOUNTS } from '#cloud/account/session.ts'
import type { Settings } from '#cloud/settings.ts'
import { ensureCollections, name, openDatabase, sql, type Database } from '#cloud/store/index.ts'
import { moveRecords } from '#cloud/store/move.ts'
import { findForeignFile } from '#cloud/store/file-owner.ts'
import { allCollections } from './collections.ts'

export async function openBooks(settings: Settings, warn: (text: string) => void = console.warn): Promise<Database> {
  const { folder, note } = placesOf(settings)
  if (!settings.databaseUrl) {
    refuseMoved(settings, 'name it in DATABASE_URL')
    return openDatabase({ dataDir: folder })
  }
  const db = await openDatabase({ url: settings.databaseUrl })
  if (holdsBooks(folder) && (await isUntouched(db)))
    warn(
      '\n  The database that DATABASE_URL names is empty. ' +
        (existsSync(note)
          ? 'The books are in another one, to which they have moved: name that one, or put back what pg_dump has kept.'
          : `To take the books in ${folder} along: npm run move`),
    )
  return db
}

export async function moveBooks(settings: Settings, report: (text: string) => void): Promise<void> {
  const { databaseUrl: url } = settings
  const { folder, note } = placesOf(settings)
  if (!url) throw new Error('Set DATABASE_URL to the PostgreSQL server that is to have the books.')
  if (!holdsBooks(folder))
    throw new Error(`There are no books in ${folder}: set DATA_DIR to the folder of data that has them.`)
  refuseMoved(settings, 'records made since then are only there')
  // if another user of this machine opened the books, he would leave files that the server can't open later
  if (findForeignFile(folder))
    throw new Error(`The books in ${folder} belong to another user: move them as the one who runs the server.`)
  const databases: Database[] = []
  const open = async (where: Parameters<typeof openDatabase>[0]) => {
    const db = await openDatabase(where)
    databases.push(db)
    await ensureCollections(db, allCollections())
    return db
  }
  try {
    const [from, to] = [await open({ dataDir: folder }), await open({ url })]
    let total = 0
    const isMoved = await moveRecords(from, to, {
      mayReplace: isUntouched,
      onTableCopied(tbname, count) {
        total += count
        if (count) report(`${tbname}: ${count}`)
      },
      onAllStored: () => writeFileSync(note, `The books moved to a server on ${new Date().toISOString()}.\n`),
    })
    if (!isMoved)
      throw new Error(
        'The database that DATABASE_URL names holds books: name an empty one. If an earlier move to it was broken off ' +
          `at its end, all books are there: then go on with them, and put ${folder} away.`,
      )
    report(`All ${total} records are on the server. Files stay in ${settings.dataDir}/files.`)
  } finally {
    for (const db of databases) await db.close()
  }
}

/** The embedded database, and the note that is left beside it once its books have moved to a server. */
const placesOf = ({ dataDir }: Settings) => ({ folder: `${dataDir}/database`, note: `${dataDir}/database.moved` })

function refuseMoved(settings: Settings, advice: string) {
  const { folder, note } = placesOf(settings)
  if (existsSync(note))
    throw new Error(
      `The books in ${folder} have moved to a server: ${advice}. To go on with the old ones, delete ${note}.`,
    )
}

const holdsBooks = (folder: string) => existsSync(`${folder}/PG_VERSION`)

/** Before the first sign-in a database holds only the records that the server has written at its start. */
async function isUntouched(db: Database) {
  const accounts = name(ACCOUNTS)
  const [{ isThere }] = await db.query<{ isThere: boolean }>(sql`
    select to_regclass(${`"${ACCOUNTS}"`}::text) is not null as "isThere"`)
  return !isThere || !(await db.query(sql`select from ${accounts} where doc ? 'last_login_date' limit 1`)).length
}
