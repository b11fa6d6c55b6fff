/** Limits the bytes of records that a user writes in a day. On a nearly full disk users can't add records or files. */
import { statfsSync } from 'node:fs'
import { MB } from '#model/files.ts'
import { now, startOfChinaDay } from '#model/clock.ts'
import type { Settings } from '#cloud/settings.ts'
import { Refusal, sql, transactionWithRetry, type Database } from '#cloud/store/index.ts'

interface Writer {
  db: Database
  me: { uid: string }
  settings: Settings
}

/** Each server process sums up a user's writes in memory, and adds the sum to the database when it exceeds this. */
const FEW_BYTES = 100_000

/** Runs a user's write in a transaction. It is refused when he has written too much today; he can still delete. */
export async function limitedWrite<T>(
  writer: Writer,
  what: 'add' | 'change' | 'delete',
  work: (tx: Database) => Promise<T>,
): Promise<T> {
  const { db, me, settings } = writer
  // a PostgreSQL server stores the records on a disk of its own
  if (what !== 'delete' && !settings.databaseUrl) refuseOnFullDisk(settings, what)
  if (what !== 'delete' && (await hasWrittenTooMuch(writer))) throw tooMuch()
  let bytesForSum = 0
  return transactionWithRetry(db, async (tx) => {
    let bytes = 0
    // the embedded database runs one transaction at a time: during this one, the log grows only by this user's writes
    const logLengthBefore = await lengthOfLog(tx)
    try {
      const result = await work(withByteCount(tx, (more) => (bytes += more)))
      if (what === 'delete') return result
      // A large write is checked against the database's sum, which includes the user's writes through other processes.
      if (bytes > FEW_BYTES && (await addToday(tx, me.uid, bytes)) > limitOf(writer)) throw tooMuch()
      if (bytes <= FEW_BYTES) bytesForSum += bytes
      return result
    } catch (error) {
      bytesForSum += Math.max(bytes, (await lengthAfterFailure(tx).catch(() => 0)) - logLengthBefore)
      throw error
    }
  }).finally(() => bytesForSum && addToSum(db, me.uid, bytesForSum).catch(() => {}))
}

const tooMuch = () => new Refusal('今天写入的数据已达上限，请明天再试', 409)

const limitOf = ({ me, settings: { demo, writeSpace, demoWriteSpace } }: Writer) =>
  (me.uid === demo.id ? demoWriteSpace : writeSpace) * MB

export async function hasWrittenTooMuch(writer: Writer): Promise<boolean> {
  const { stored, unsaved } = await sumOf(writer.db, writer.me.uid)
  return stored + unsaved > limitOf(writer)
}

const isEmbedded = ({ concurrency }: Database) => concurrency === 1

async function lengthAfterFailure(tx: Database): Promise<number> {
  // PostgreSQL answers no query before the failed transaction is rolled back
  if (isEmbedded(tx)) await tx.query(sql`rollback`)
  return lengthOfLog(tx)
}

/** A failed statement reports no bytes, but the embedded database's log shows how many were written. */
async function lengthOfLog(db: Database): Promise<number> {
  if (!isEmbedded(db)) return 0
  const [log] = await db.query<{ bytes: number }>(
    sql`select pg_wal_lsn_diff(pg_current_wal_insert_lsn(), '0/0') as bytes`,
  )
  return log!.bytes
}

export const withByteCount = (db: Database, tellBytes: NonNullable<Database['countBytes']>): Database => ({
  ...db,
  countBytes(bytes) {
    tellBytes(bytes)
    db.countBytes?.(bytes)
  },
  transaction: (work) => db.transaction((inner) => work(withByteCount(inner, tellBytes))),
})

/** Bytes that a user has written today: the database has counted `stored`, and this process adds `unsaved` later. */
interface Sum {
  stored: number
  unsaved: number
}

const sumsOfToday = new WeakMap<Database, { day: number; sums: Map<string, Sum> }>()

async function sumOf(db: Database, uid: string): Promise<Sum> {
  const day = startOfChinaDay(now())
  if (sumsOfToday.get(db)?.day !== day) sumsOfToday.set(db, { day, sums: new Map() })
  const { sums } = sumsOfToday.get(db)!
  if (!sums.has(uid)) {
    const stored = await storedToday(db, uid)
    if (!sums.has(uid)) sums.set(uid, { stored, unsaved: 0 })
  }
  return sums.get(uid)!
}

async function addToSum(db: Database, uid: string, bytes: number) {
  const sum = await sumOf(db, uid)
  sum.unsaved += bytes
  if (sum.unsaved <= FEW_BYTES) return
  const { unsaved } = sum
  sum.unsaved = 0
  try {
    sum.stored = await addToday(db, uid, unsaved)
  } catch {
    // the user's next write tries to add these bytes once more
    sum.unsaved += unsaved
  }
}

async function storedToday(db: Database, uid: string): Promise<number> {
  const [sum] = await db.query<{ bytes: number }>(
    sql`select bytes from write_space where uid = ${uid}::text and day = ${startOfChinaDay(now())}::numeric`,
  )
  return sum?.bytes ?? 0
}

async function addToday(db: Database, uid: string, bytes: number): Promise<number> {
  const [sum] = await db.query<{ bytes: number }>(sql`
    insert into write_space as known (uid, day, bytes)
    values (${uid}::text, ${startOfChinaDay(now())}::numeric, ${bytes}::numeric)
    on conflict (uid) do update set day = excluded.day,
      bytes = excluded.bytes + case when known.day = excluded.day then known.bytes else 0 end
    returning bytes`)
  return sum!.bytes
}

/** MB. With less free space users can only delete, not even change: the database itself needs room to go on. */
const ROOM_FOR_DATABASE = 200

export function refuseOnFullDisk({ dataDir, freeSpace }: Pick<Settings, 'dataDir' | 'freeSpace'>, what = 'add') {
  const { bavail, bsize } = statfsSync(dataDir)
  const free = (bavail * bsize) / MB
  if (free < Math.min(freeSpace, ROOM_FOR_DATABASE)) throw new Refusal('服务器磁盘空间不足，暂时只能删除', 409)
  if (free < freeSpace && what === 'add') throw new Refusal('服务器磁盘空间不足，暂时只能修改和删除', 409)
}
