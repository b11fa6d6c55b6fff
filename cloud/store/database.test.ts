/*
 * Checks what the store keeps, undoes or refuses when transactions fail, connections break,
 * processes are killed or several start at once. The first tests share `db` and its single table
 * in order: the transaction tests expect it to be empty, so each must leave nothing behind, and
 * records are stored for good only after them. Tests that depend on a PostgreSQL server run only
 * if `DATABASE_URL` is set. The last group works with embedded databases and locks in a temporary
 * folder.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { linkSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import { ensureCollections, find, findOne, insert, openDatabase, sql } from './index.ts'
import { lockFolder } from './lock.ts'
import { lockBySocket } from './socket-lock.ts'
import { temporaryDatabase } from './temporary.ts'
import { atEnd, testDatabase } from './testing.ts'

const db = await testDatabase(['T_structure'])

describe('a transaction', () => {
  // The inner `transaction` runs its work on the same `tx` and commits nothing by itself, so the
  // later error undoes both records.
  test('if a transaction fails, nothing is stored, not even the records of transactions inside it', async () => {
    const half = db.transaction(async (tx) => {
      await insert(tx, 'T_structure', [{ _id: 'a' }])
      await tx.transaction((inner) => insert(inner, 'T_structure', [{ _id: 'b' }]))
      throw new Error('too late')
    })
    await expect(half).rejects.toThrow('too late')
    expect(await find(db, 'T_structure', {})).toEqual([])
  })

  // The callback swallows the error and returns normally. The promise rejects only because
  // `tx.query` has kept the first failure, which is thrown again before the commit.
  test('a transaction fails when one of its statements has failed, even if the code goes on', async () => {
    const careless = db.transaction(async (tx) => {
      await insert(tx, 'T_structure', [{ _id: 'a' }])
      await tx.query(sql`select 'x'::int`).catch(() => {})
    })
    await expect(careless).rejects.toThrow('invalid input syntax')
  })

  test('a transaction refuses queries that bypass it', async () => {
    await expect(db.transaction(() => find(db, 'T_structure', {}))).rejects.toThrow('beside the open transaction')
    // The same query succeeds through `tx`. It also shows that the refused transaction has ended
    // and no longer blocks `db`.
    expect(await db.transaction((tx) => find(tx, 'T_structure', {}))).toEqual([])
  })
})

// PostgreSQL delivers notifications at commit, so the one followed by a rejection is dropped with
// its transaction. Delivery is asynchronous, hence the poll.
test('news from a transaction reaches server processes after the transaction has succeeded, and never if it fails', async () => {
  const heard: string[] = []
  const stop = await db.listen('news', (payload) => heard.push(payload))
  await db.transaction((tx) => tx.notify('news', '公告'))
  await db.transaction((tx) => tx.notify('news', 'never').then(() => Promise.reject())).catch(() => {})
  await expect.poll(() => heard).toEqual(['公告'])
  await stop()
  await db.notify('news', 'unheard')
  expect(heard).toEqual(['公告'])
})

test.runIf(process.env.DATABASE_URL)(
  'a server process connects again after its connections were lost, and hears news as before',
  async () => {
    const heard: string[] = []
    await db.listen('news', (payload) => heard.push(payload))
    const others = sql`pid <> pg_backend_pid() and datname = current_database()`
    // Ends all other sessions on this database, including the one that listens, but not the one
    // that runs this statement.
    await db.query(sql`select pg_terminate_backend(pid) from pg_stat_activity where ${others}`)
    // Each try sends the news again, since a notification sent while nobody listens is lost.
    // Several may arrive, so the test asks only that one is among them.
    await expect.poll(() => db.notify('news', 'again').then(() => heard), { interval: 200 }).toContain('again')
  },
)

test('a server finds records by a field that had no index when they were stored', async () => {
  const [_id] = (await insert(db, 'T_structure', [{ name_fid: 'u1' }])).ids
  // The three calls run at once, as if three servers started together: the advisory lock lets only
  // one of them create `T_new`. `T_structure` exists already and gets no column for `name_fid`, so
  // the key is looked up by an expression on `doc`.
  await Promise.all([1, 2, 3].map(() => ensureCollections(db, [{ name: 'T_structure', keys: ['name_fid'] }, 'T_new'])))
  expect([...db.collections.get('T_structure')!.keys.keys()]).toContain('name_fid')
  expect(await findOne(db, 'T_structure', { name_fid: 'u1' })).toEqual({ _id, name_fid: 'u1' })
})

test.runIf(process.env.DATABASE_URL)(
  'a server can start while others write, and builds missing indexes in the background',
  async () => {
    const collections = [{ name: 'T_structure', keys: ['name_fid'], numbers: ['number'] }]
    // Builds these indexes while nobody writes, so that the second call with the same collections
    // finds nothing left to build.
    await ensureCollections(db, collections)
    // The empty functions are replaced at once, because a promise runs its executor immediately.
    // `begin` reports that the insert is done, and `end` lets the transaction finish.
    let [begin, end] = [() => {}, () => {}]
    const begun = new Promise<void>((resolve) => (begin = resolve))
    const ended = new Promise<void>((resolve) => (end = resolve))
    const busy = db.transaction(async (tx) => {
      await insert(tx, 'T_structure', [{ _id: 'busy' }])
      begin()
      await ended
    })
    await begun
    // This must return while the other transaction still holds its lock on the table. If it waited
    // for that lock, the test would hang, since `end` is called only further down.
    await ensureCollections(db, collections)
    // the start doesn't wait for this new index, which is complete only after the other transaction has ended
    await ensureCollections(db, [{ ...collections[0]!, times: ['begin'] }])
    // `to_regclass` gives null for an index that doesn't exist yet, and the query then finds no
    // row. So the check below accepts both a missing and an unfinished index.
    const isBuilt = sql`select indisvalid as built from pg_index where indexrelid = to_regclass('"T_structure_begin_times"')`
    expect(await db.query(isBuilt)).not.toEqual([{ built: true }])
    end()
    await busy
    await expect.poll(() => db.query(isBuilt)).toEqual([{ built: true }])
  },
)

test.runIf(process.env.DATABASE_URL)(
  'the time limit for queries in an embedded database no longer applies after its books have moved to a PostgreSQL server',
  async () => {
    const { url, drop } = await temporaryDatabase(process.env.DATABASE_URL!)
    atEnd(drop)
    // Leaves the database with a function that reports every time limit as exceeded. Opening it
    // again runs the migration, which has to replace the function before `in_time(1)` can be true.
    const limitOfEmbedded = sql`create or replace function in_time(ms int) returns boolean language sql volatile as 'select false'`
    const before = await openDatabase({ url })
    await before.query(limitOfEmbedded)
    await before.close()
    const after = await openDatabase({ url })
    expect(await after.query(sql`select in_time(1) as goes`)).toEqual([{ goes: true }])
    await after.close()
  },
)

describe('the folder of an embedded database', () => {
  const folder = mkdtempSync(join(tmpdir(), 'store-'))
  // The folder lies one level down because its lock file and sockets are made beside it, under
  // names that begin with its own. Removing `folder` removes them too.
  const dataDir = join(folder, 'data')
  afterAll(() => rmSync(folder, { recursive: true, force: true }))

  const writer = () => {
    const script = "import('vite').then((vite) => vite.runnerImport('/cloud/store/writer.fixture.ts'))"
    const child = spawn(process.execPath, ['-e', script], { env: { ...process.env, WRITER_FOLDER: dataDir } })
    let output = ''
    child.stdout.on('data', (text) => (output += text))
    // The last piece is dropped because it is either empty or an id that has arrived only in part:
    // 'a\nb\nc' gives 'a' and 'b'.
    const storedIds = () => output.split('\n').slice(0, -1)
    // 'close' comes after the output has ended, so once `gone` resolves, `stored` returns its
    // final list.
    return { child, stored: storedIds, gone: new Promise((resolve) => child.once('close', resolve)) }
  }

  test('only one process can open the folder of an embedded database, and no stored record is lost when that process is killed', async () => {
    const { child, stored, gone } = writer()
    await expect.poll(() => stored().length).toBeGreaterThan(20)
    // Processes in another container can't use the process id in the lock file: the socket alone locks the folder.
    rmSync(`${dataDir}.lock`)
    await expect(openDatabase({ dataDir })).rejects.toThrow('in use by another process')
    child.kill('SIGKILL')
    await gone

    const reopened = await openDatabase({ dataDir })
    // A newly opened database knows no collections, and `find` would refuse the table without this
    // call.
    await ensureCollections(reopened, ['T_structure'])
    const keptIds = new Set((await find(reopened, 'T_structure', {})).map(({ _id }) => _id))
    // Only ids that were printed but not found count as lost. The writer may have been killed
    // after storing a record and before printing its id, so extra records are fine.
    expect(stored().filter((id) => !keptIds.has(id))).toEqual([])
    await reopened.close()
  })

  test('the server soon frees the disk space of a transaction that was undone', async () => {
    const own = await openDatabase({ dataDir: join(folder, 'undone') })
    const undone = own.transaction(async (tx) => {
      // Twelve messages of 10 million bytes bring the log to about 120 million, above the 100
      // million at which the timer makes a checkpoint. The log keeps them although the transaction
      // fails.
      for (let times = 0; times < 12; times++)
        await tx.query(sql`select pg_logical_emit_message(true, 'undone', repeat('x', 10000000))`)
      throw new Error('undone')
    })
    await expect(undone).rejects.toThrow('undone')
    const sinceCheckpoint = sql`select pg_current_wal_insert_lsn() - redo_lsn as bytes from pg_control_checkpoint()`
    await expect
      .poll(async () => (await own.query<{ bytes: number }>(sinceCheckpoint))[0]!.bytes)
      .toBeLessThan(10_000_000)
    await own.close()
  })

  test('the lock file, which earlier builds need, counts only as long as the process that wrote it runs', async () => {
    // The id belongs to this running process, but `begin` doesn't. The lock must therefore compare
    // both, since a system gives the ids of ended processes to new ones.
    const endedProcess = { id: process.pid, begin: 1 }
    writeFileSync(`${dataDir}.lock`, `${endedProcess.id} ${endedProcess.begin}`)
    const release = await lockFolder(dataDir)
    const holder = readFileSync(`${dataDir}.lock`, 'utf8')
    release()
    // Puts back what `lockFolder` itself wrote. Its process still runs, so the file alone must now
    // block the folder, although the lock has been released.
    writeFileSync(`${dataDir}.lock`, holder)
    // a copy of a running server's folder comes with this file, which the operator has to delete
    await expect(lockFolder(dataDir)).rejects.toThrow(`or delete ${dataDir}.lock`)
    rmSync(`${dataDir}.lock`)
  })

  test('if many processes start at once, only one opens the folder, even if its path is long or a killed process has left its socket there', async () => {
    // 'deep' thirty times makes 120 characters, more than the path of a Unix socket can have.
    const deep = join(folder, 'deep'.repeat(30))
    mkdirSync(deep)
    for (const place of [join(folder, 'other'), join(deep, 'data')]) {
      const dead = createServer().listen(join(folder, 'dead'))
      await once(dead, 'listening')
      // Closing a server removes the socket at its own path but not this second link, which stays
      // behind like the socket of a killed process.
      linkSync(join(folder, 'dead'), `${place}.socket-1`)
      dead.close()
      const tryToLock = async () => {
        const tries = await Promise.allSettled(Array.from({ length: 8 }, () => lockFolder(place)))
        return tries.filter((one) => one.status === 'fulfilled')
      }
      let locks = await tryToLock()
      // on a busy machine all eight may have given way to one another until they gave up
      while (!locks.length) locks = await tryToLock()
      // While the one winner holds the folder, a further attempt by socket gets no lock.
      expect([locks.length, await lockBySocket(place)]).toEqual([1, undefined])
      locks[0]!.value()
      // After the release nothing may remain beside the folder, not even the dead socket that was
      // there before.
      expect(readdirSync(dirname(place)).filter((file) => file.startsWith(basename(place)))).toEqual([])
    }
  })
})
