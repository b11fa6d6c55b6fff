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
import { lane } from './lane.ts'
import { lockFolder } from './lock.ts'
import { tellSlow } from './patience.ts'

/** PostgreSQL inside this process, over a folder or in memory. */
export async function openEmbedded(dataDir?: string, image?: Blob): Promise<Driver> {
  const parsers = { 20: Number, 1700: Number }
  if (!dataDir) return driverOver(await PGlite.create({ parsers, loadDataDir: image }))

  mkdirSync(dirname(dataDir), { recursive: true })
  const release = await lockFolder(dataDir)
  try {
    if (!existsSync(join(dataDir, 'PG_VERSION'))) await makeFolder(dataDir)
    const pglite = await PGlite.create({ ...durable(dataDir), parsers })
    return driverOver(pglite, release)
  } catch (error) {
    release()
    throw error
  }
}

/** Appears complete or not at all: a start that was cut off would leave a folder that never opens again. */
async function makeFolder(dataDir: string) {
  const fresh = `${dataDir}.new`
  rmSync(fresh, { recursive: true, force: true })
  await (await PGlite.create(fresh)).close()
  for (const file of ['', ...readdirSync(fresh, { recursive: true })]) syncFile(join(fresh, String(file)))
  renameSync(fresh, dataDir)
  syncFile(dirname(dataDir))
}

/** Windows flushes no folders, and files only for those who may write to them. */
export function syncFile(path: string) {
  const isWindows = process.platform === 'win32'
  if (isWindows && statSync(path).isDirectory()) return
  const file = openSync(path, isWindows ? 'r+' : 'r')
  fsyncSync(file)
  closeSync(file)
}

/** As it comes, it leaves writes to the system's cache: an answered write shall survive a power cut. */
function durable(dataDir: string): PGliteOptions {
  return {
    fs: new SyncedFolder(dataDir),
    startParams: [
      ...PGlite.defaultStartParams.filter((one) => one !== '-F'),
      '-c',
      'wal_sync_method=fsync',
      '-c',
      'jit=off',
    ],
  }
}

class SyncedFolder extends NodeFS {
  override async init(...[pglite, options]: Parameters<NodeFS['init']>) {
    const { emscriptenOpts } = await super.init(pglite, options)
    const sync = (module: any) => {
      module.NODEFS.stream_ops.fsync = (stream: { nfd?: number }) => {
        if (stream.nfd !== undefined) fsyncSync(stream.nfd)
        return 0
      }
    }
    return { emscriptenOpts: { ...emscriptenOpts, preRun: [...emscriptenOpts.preRun!, sync] } }
  }
}

function driverOver(pglite: PGlite, release?: () => void): Driver {
  const inLane = lane()
  const timers = release ? keepTidy(pglite, inLane) : []
  const { run, script } = sessionOver(pglite)
  const driver: Driver = {
    run: (text, values) => inLane(() => run(text, values)),
    script: (text) => inLane(() => script(text)),
    transaction: (work) => inLane(() => pglite.transaction((tx) => work(sessionOver(tx))) as Promise<any>),
    lanes: 1,
    // nothing can end its questions
    unhurried: (work) => work(driver),
    async listen(channel, heard) {
      const stop = await pglite.listen(channel, heard)
      return () => stop()
    },
    async close() {
      timers.forEach(clearTimeout)
      await pglite.close()
      release?.()
    },
  }
  return driver
}

/** Nobody else frees the space of changed records here, or counts them for the planner: soon, and then four times a day. */
function keepTidy(pglite: PGlite, inLane: ReturnType<typeof lane>) {
  const tidy = async () => {
    const tables = await pglite.query<{ name: string }>(
      'select oid::regclass::text as name from pg_class where relkind = $1 and relnamespace = current_schema()::regnamespace',
      ['r'],
    )
    // one by one, so that others are served in between
    for (const { name } of tables.rows) await inLane(() => pglite.exec(`vacuum (analyze) ${name}`))
  }
  const soon = () => void tidy().catch(() => {})
  return [setTimeout(soon, 60_000).unref(), setInterval(soon, 6 * 3600_000).unref()]
}

const sessionOver = (database: PGlite | Transaction): Session => ({
  run: async (text, values) => (await database.query(text, values).catch(tellSlow).catch(withoutValues)).rows,
  script: (text) => database.exec(text),
})

/** Its errors carry the values of the statement, and errors are written to logs. */
function withoutValues(error: { params?: unknown }): never {
  delete error.params
  throw error
}
