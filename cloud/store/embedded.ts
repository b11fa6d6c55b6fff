import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { PGlite, type PGliteOptions, type Transaction } from '@electric-sql/pglite'
import { NodeFS } from '@electric-sql/pglite/nodefs'
import type { Driver, Session } from './database.ts'
import { queue } from './queue.ts'
import { lockFolder } from './lock.ts'
import { failOpening } from './file-owner.ts'
import { refuseSlow } from './time-limit.ts'
import { failAfterCrash, hasRoom, ReopeningDatabase } from './reopening.ts'

/** Opens a PostgreSQL that runs inside this process, with its records in a folder or in memory. */
export async function openEmbedded(dataDir?: string, image?: Blob): Promise<Driver> {
  // counts (type 20, int8) and sums (type 1700, numeric) arrive as numbers
  const parsers = { 20: Number, 1700: Number }
  if (!dataDir) return driverOver(await ReopeningDatabase.open(() => PGlite.create({ parsers, loadDataDir: image })))

  mkdirSync(dirname(dataDir), { recursive: true })
  const release = await lockFolder(dataDir).catch((error) => failOpening(dataDir, error))
  try {
    if (!existsSync(join(dataDir, 'PG_VERSION'))) await makeFolder(dataDir)
    const open = () => openFolder(dataDir, parsers)
    return driverOver(await ReopeningDatabase.open(open, dataDir), release)
  } catch (error) {
    release()
    // the database itself doesn't say that the disk is full
    throw hasRoom(dirname(dataDir))
      ? failOpening(dataDir, error)
      : new Error(`The disk is full: there is no room to open ${dataDir}.`)
  }
}

/** PostgreSQL doesn't start without these folders, and some programs don't copy empty ones. */
const MAY_BE_EMPTY = (
  'pg_commit_ts pg_dynshmem pg_notify pg_replslot pg_serial pg_snapshots pg_stat pg_stat_tmp pg_tblspc pg_twophase ' +
  'pg_logical/mappings pg_logical/snapshots pg_wal/archive_status pg_wal/summaries'
).split(' ')

async function openFolder(dataDir: string, parsers: PGliteOptions['parsers']) {
  for (const name of MAY_BE_EMPTY) mkdirSync(join(dataDir, name), { recursive: true })
  const folder = new SyncedFolder(dataDir)
  const pglite = await PGlite.create({ ...durableOptions(folder), parsers })
  failAfterCrash(folder.wasmModule)
  return pglite
}

/** A new folder gets its name only when it is complete. So no server opens one that a killed process left half made. */
async function makeFolder(dataDir: string) {
  const newFolder = `${dataDir}.new`
  rmSync(newFolder, { recursive: true, force: true })
  await (await PGlite.create(newFolder)).close()
  for (const file of ['', ...readdirSync(newFolder, { recursive: true })]) syncFile(join(newFolder, String(file)))
  renameSync(newFolder, dataDir)
  syncFile(dirname(dataDir))
}

/** Windows flushes no folders, and files only when they were opened for writing. */
export function syncFile(path: string) {
  const isWindows = process.platform === 'win32'
  if (isWindows && statSync(path).isDirectory()) return
  const file = openSync(path, isWindows ? 'r+' : 'r')
  fsyncSync(file)
  closeSync(file)
}

const NEVER_SYNC = '-F'

/** By default the embedded database leaves writes in the system's cache, where a power cut would lose them. */
function durableOptions(folder: SyncedFolder): PGliteOptions {
  return {
    fs: folder,
    startParams: [
      ...PGlite.defaultStartParams.filter((one) => one !== NEVER_SYNC),
      '-c',
      'wal_sync_method=fsync',
      '-c',
      'jit=off',
    ],
  }
}

/** A folder whose files are written to the disk when the database asks for it. */
class SyncedFolder extends NodeFS {
  wasmModule: Record<string, any> = {}

  override async init(...[pglite, options]: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(pglite, options)
    const prepare = (module: any) => {
      this.wasmModule = module
      module.NODEFS.stream_ops.fsync = (stream: { nfd?: number }) => {
        if (stream.nfd !== undefined) fsyncSync(stream.nfd)
        return 0
      }
    }
    return { emscriptenOpts: { ...emscriptenOpts, preRun: [...emscriptenOpts.preRun!, prepare] } }
  }
}

type InTurn = <T>(work: (pglite: PGlite) => Promise<T>) => Promise<T>

function driverOver(database: ReopeningDatabase, release?: () => void): Driver {
  const inQueue = queue()
  const inTurn: InTurn = (work) => inQueue(() => database.use(work))
  const timers = release ? keepTidy(inTurn) : []
  const driver: Driver = {
    run: (text, values) => inTurn((pglite) => sessionOver(pglite).run(text, values)),
    script: (text) => inTurn((pglite) => sessionOver(pglite).script(text)),
    transaction: (work) => inTurn((pglite) => pglite.transaction((tx) => work(sessionOver(tx))) as Promise<any>),
    concurrency: 1,
    // the embedded database has no time limit for statements, so there is nothing to switch off
    withoutTimeLimit: (work) => work(driver),
    listen: (channel, heard) => inQueue(() => database.listen(channel, heard)),
    async close() {
      timers.forEach(clearTimeout)
      await database.close()
      release?.()
    },
  }
  return driver
}

/** Bytes. The log keeps all writes, also those that were undone, until a checkpoint shortens it. */
const LONGEST_LOG = 100_000_000

async function shortenLog(pglite: PGlite) {
  const { rows } = await pglite.query<{ isLong: boolean }>(
    'select pg_current_wal_insert_lsn() - redo_lsn > $1::numeric as "isLong" from pg_control_checkpoint()',
    [LONGEST_LOG],
  )
  if (rows[0]!.isLong) await pglite.exec('checkpoint')
}

/** The embedded database frees the space of changed records, and counts records for its planner, only when told to. */
function keepTidy(inTurn: InTurn) {
  const tidy = async () => {
    const tables = await inTurn((pglite) =>
      pglite.query<{ name: string }>(
        'select oid::regclass::text as name from pg_class where relkind = $1 and relnamespace = current_schema()::regnamespace',
        ['r'],
      ),
    )
    // one table at a time: users are served in between
    for (const { name } of tables.rows) await inTurn((pglite) => pglite.exec(`vacuum (analyze) ${name}`))
  }
  const tidyInBackground = () => void tidy().catch(() => {})
  const shortenLogInBackground = () => void inTurn(shortenLog).catch(() => {})
  return [
    setTimeout(tidyInBackground, 60_000).unref(),
    setInterval(tidyInBackground, 6 * 3600_000).unref(),
    setInterval(shortenLogInBackground, 1000).unref(),
  ]
}

const sessionOver = (database: PGlite | Transaction): Session => ({
  run: async (text, values) => (await database.query(text, values).catch(refuseSlow).catch(withoutValues)).rows,
  script: (text) => database.exec(text),
})

/** The driver's errors contain the values of the statement, which belong in no log. */
function withoutValues(error: { params?: unknown }): never {
  delete error.params
  throw error
}
