/** What somebody writes in a day has a bound, as his files have; and a disk that fills up is left to those who tidy up. */
import { statfsSync } from 'node:fs'
import { MB } from '#model/files.ts'
import { now, startOfChinaDay } from '#model/clock.ts'
import type { Settings } from '#cloud/settings.ts'
import { Refusal, sql, transactionAnew, type Database } from '#cloud/store/index.ts'

interface Writer {
  db: Database
  me: { uid: string }
  settings: Settings
}

/** What is undone stays on the disk for hours; less than this is not worth counting. */
const FEW = 100_000

/** Runs a write in a transaction that ends when it has written too much. Whoever deletes is never kept from it. */
export async function writing<T>(
  { db, me, settings }: Writer,
  what: 'add' | 'change' | 'delete',
  work: (tx: Database) => Promise<T>,
): Promise<T> {
  if (what === 'delete') return transactionAnew(db, work)
  // a database server has a disk of its own
  if (!settings.databaseUrl) refuseOnFullDisk(settings, what)
  await takeForToday(db, me.uid, 0, settings)
  let undone = 0
  return transactionAnew(db, async (tx) => {
    let bytes = 0
    // inside, since others write while he waits for his turn
    const before = await writtenBy(tx)
    try {
      const result = await work(counted(tx, (more) => (bytes += more)))
      if (bytes) await takeForToday(tx, me.uid, bytes, settings)
      return result
    } catch (error) {
      undone = Math.max(bytes, (await writtenInVain(tx).catch(() => 0)) - before)
      throw error
    }
  }).catch(async (error) => {
    if (undone > FEW) await countForToday(db, me.uid, undone).catch(() => {})
    throw error
  })
}

/** After a failed statement the database answers nothing before all is undone. */
async function writtenInVain(tx: Database): Promise<number> {
  if (tx.lanes === 1) await tx.query(sql`rollback`)
  return writtenBy(tx)
}

/**
 * What the embedded database has ever written. A change that is ended because others wait has not told how much that
 * was, and can be sent again and again.
 */
async function writtenBy(db: Database): Promise<number> {
  if (db.lanes > 1) return 0
  const [log] = await db.query<{ bytes: number }>(
    sql`select pg_wal_lsn_diff(pg_current_wal_insert_lsn(), '0/0') as bytes`,
  )
  return log!.bytes
}

const counted = (db: Database, wrote: Database['wrote']): Database => ({
  ...db,
  wrote,
  transaction: (work) => db.transaction((inner) => work(counted(inner, wrote))),
})

async function takeForToday(tx: Database, uid: string, bytes: number, { demo, writeSpace, demoWriteSpace }: Settings) {
  const limit = (uid === demo.id ? demoWriteSpace : writeSpace) * MB
  if ((await countForToday(tx, uid, bytes)) > limit) throw new Refusal('今天写入的数据已达上限，请明天再试', 409)
}

/** Resolves what it comes to. */
async function countForToday(db: Database, uid: string, bytes: number): Promise<number> {
  const day = startOfChinaDay(now())
  const [known] = await db.query<{ bytes: number }>(
    bytes
      ? sql`
        insert into write_space as known (uid, day, bytes) values (${uid}::text, ${day}::numeric, ${bytes}::numeric)
        on conflict (uid) do update set day = excluded.day,
          bytes = excluded.bytes + case when known.day = excluded.day then known.bytes else 0 end
        returning bytes`
      : sql`select bytes from write_space where uid = ${uid}::text and day = ${day}::numeric`,
  )
  return known?.bytes ?? 0
}

/** In MB: with less, changes too would soon leave no room for the database itself. */
const LAST = 200

/** What is added then would soon leave no room for anything. */
export function refuseOnFullDisk({ dataDir, freeSpace }: Pick<Settings, 'dataDir' | 'freeSpace'>, what = 'add') {
  const { bavail, bsize } = statfsSync(dataDir)
  const free = (bavail * bsize) / MB
  if (free < Math.min(freeSpace, LAST)) throw new Refusal('服务器磁盘空间不足，暂时只能删除', 409)
  if (free < freeSpace && what === 'add') throw new Refusal('服务器磁盘空间不足，暂时只能修改和删除', 409)
}
