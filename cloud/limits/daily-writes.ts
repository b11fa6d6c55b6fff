/** How much a user may write in a day; and on a disk that is nearly full people can only change and delete. */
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

/** Bytes of a user that each process counts in memory, before it adds them to his sum in the database. */
const FEW_BYTES = 100_000

/** Runs a write in a transaction, which is undone where the user has written too much today. He can always delete. */
export async function limitedWrite<T>(
  writer: Writer,
  what: 'add' | 'change' | 'delete',
  work: (tx: Database) => Promise<T>,
): Promise<T> {
  const { db, me, settings } = writer
  // a PostgreSQL server stores the records on a disk of its own
  if (what !== 'delete' && !settings.databaseUrl) refuseOnFullDisk(settings, what)
  if (what !== 'delete' && (await hasWrittenTooMuch(writer))) throw tooMuch()
  // bytes that are added to the user's sum at the end, also when the write is undone
  let open = 0
  return transactionWithRetry(db, async (tx) => {
    let bytes = 0
    // others write until the transaction begins: only from here on all that the log gains comes from this user
    const before = await writtenBy(tx)
    try {
      const result = await work(counted(tx, (more) => (bytes += more)))
      if (what === 'delete') return result
      // a large write is added at once: the same user may write by several processes at the same time
      if (bytes > FEW_BYTES && (await addToday(tx, me.uid, bytes)) > limitOf(writer)) throw tooMuch()
      if (bytes <= FEW_BYTES) open += bytes
      return result
    } catch (error) {
      open += Math.max(bytes, (await writtenInVain(tx).catch(() => 0)) - before)
      throw error
    }
  }).finally(() => open && sumUp(db, me.uid, open).catch(() => {}))
}

const tooMuch = () => new Refusal('今天写入的数据已达上限，请明天再试', 409)

const limitOf = ({ me, settings: { demo, writeSpace, demoWriteSpace } }: Writer) =>
  (me.uid === demo.id ? demoWriteSpace : writeSpace) * MB

export async function hasWrittenTooMuch(writer: Writer): Promise<boolean> {
  const { stored, open } = await sumOf(writer.db, writer.me.uid)
  return stored + open > limitOf(writer)
}

/** The log's length after a write that failed. PostgreSQL answers no query before that transaction is rolled back. */
async function writtenInVain(tx: Database): Promise<number> {
  if (tx.concurrency === 1) await tx.query(sql`rollback`)
  return writtenBy(tx)
}

/**
 * All bytes that the embedded database has ever written to its log. A change that was ended for taking too long has not
 * told how much it had written, and a user could send it again and again.
 */
async function writtenBy(db: Database): Promise<number> {
  if (db.concurrency > 1) return 0
  const [log] = await db.query<{ bytes: number }>(
    sql`select pg_wal_lsn_diff(pg_current_wal_insert_lsn(), '0/0') as bytes`,
  )
  return log!.bytes
}

/** A database that also tells `wrote` how many bytes are written. */
export const counted = (db: Database, wrote: NonNullable<Database['wrote']>): Database => ({
  ...db,
  wrote(bytes) {
    wrote(bytes)
    db.wrote?.(bytes)
  },
  transaction: (work) => db.transaction((inner) => work(counted(inner, wrote))),
})

/** The bytes that a user has written today. */
interface Sum {
  /** Written by all server processes, as this one last read the sum in the database. */
  stored: number
  /** Written by this process since then. */
  open: number
}

const today = new WeakMap<Database, { day: number; sums: Map<string, Sum> }>()

async function sumOf(db: Database, uid: string): Promise<Sum> {
  const day = startOfChinaDay(now())
  if (today.get(db)?.day !== day) today.set(db, { day, sums: new Map() })
  const { sums } = today.get(db)!
  if (!sums.has(uid)) {
    const stored = await addToday(db, uid, 0)
    if (!sums.has(uid)) sums.set(uid, { stored, open: 0 })
  }
  return sums.get(uid)!
}

/** Adds bytes to the user's sum, and stores it once they are many. Where that fails, his next write tries it again. */
async function sumUp(db: Database, uid: string, bytes: number) {
  const sum = await sumOf(db, uid)
  sum.open += bytes
  if (sum.open <= FEW_BYTES) return
  const { open } = sum
  sum.open = 0
  try {
    sum.stored = await addToday(db, uid, open)
  } catch {
    sum.open += open
  }
}

/** Adds bytes to the user's sum in the database, and returns the sum; with 0 bytes it only reads it. */
async function addToday(db: Database, uid: string, bytes: number): Promise<number> {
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

/** With fewer MB free than that, people can only delete: the database itself needs room to go on. */
const LAST = 200

export function refuseOnFullDisk({ dataDir, freeSpace }: Pick<Settings, 'dataDir' | 'freeSpace'>, what = 'add') {
  const { bavail, bsize } = statfsSync(dataDir)
  const free = (bavail * bsize) / MB
  if (free < Math.min(freeSpace, LAST)) throw new Refusal('服务器磁盘空间不足，暂时只能删除', 409)
  if (free < freeSpace && what === 'add') throw new Refusal('服务器磁盘空间不足，暂时只能修改和删除', 409)
}
