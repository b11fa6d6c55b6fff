/** What somebody writes in a day has a bound, as his files have; and a disk that fills up is left to those who tidy up. */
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

/**
 * Bytes that are summed up here before they are stored, also those of what is undone in the end: a process that ends
 * forgets no more, and somebody who writes by several gains no more by each.
 */
const FEW = 100_000

/** Runs a write in a transaction that ends when it has written too much. Whoever deletes is never kept from it. */
export async function limitedWrite<T>(
  writer: Writer,
  what: 'add' | 'change' | 'delete',
  work: (tx: Database) => Promise<T>,
): Promise<T> {
  const { db, me, settings } = writer
  // a database server has a disk of its own
  if (what !== 'delete' && !settings.databaseUrl) refuseOnFullDisk(settings, what)
  if (what !== 'delete' && (await hasWrittenTooMuch(writer))) throw tooMuch()
  let open = 0
  return transactionWithRetry(db, async (tx) => {
    let bytes = 0
    // inside, since others write while he waits for his turn
    const before = await writtenBy(tx)
    try {
      const result = await work(counted(tx, (more) => (bytes += more)))
      if (what === 'delete') return result
      // who writes much at once, by several processes too, waits for the sum of it
      if (bytes > FEW && (await addToday(tx, me.uid, bytes)) > limitOf(writer)) throw tooMuch()
      if (bytes <= FEW) open += bytes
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

/** After a failed statement the database answers nothing before all is undone. */
async function writtenInVain(tx: Database): Promise<number> {
  if (tx.concurrency === 1) await tx.query(sql`rollback`)
  return writtenBy(tx)
}

/**
 * What the embedded database has ever written. A change that is ended because others wait has not told how much that
 * was, and can be sent again and again.
 */
async function writtenBy(db: Database): Promise<number> {
  if (db.concurrency > 1) return 0
  const [log] = await db.query<{ bytes: number }>(
    sql`select pg_wal_lsn_diff(pg_current_wal_insert_lsn(), '0/0') as bytes`,
  )
  return log!.bytes
}

/** Tells what is written, beside those who are told already. */
export const counted = (db: Database, wrote: NonNullable<Database['wrote']>): Database => ({
  ...db,
  wrote(bytes) {
    wrote(bytes)
    db.wrote?.(bytes)
  },
  transaction: (work) => db.transaction((inner) => work(counted(inner, wrote))),
})

/** What one person has written today. */
interface Sum {
  /** By all processes, when this one last heard of it. */
  stored: number
  /** By this one, since then. */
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

/** What can't be stored now is stored with the next. */
async function sumUp(db: Database, uid: string, bytes: number) {
  const sum = await sumOf(db, uid)
  sum.open += bytes
  if (sum.open <= FEW) return
  const { open } = sum
  sum.open = 0
  try {
    sum.stored = await addToday(db, uid, open)
  } catch {
    sum.open += open
  }
}

/** Resolves what it comes to. */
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

/** In MB: with less, changes too would soon leave no room for the database itself. */
const LAST = 200

/** What is added then would soon leave no room for anything. */
export function refuseOnFullDisk({ dataDir, freeSpace }: Pick<Settings, 'dataDir' | 'freeSpace'>, what = 'add') {
  const { bavail, bsize } = statfsSync(dataDir)
  const free = (bavail * bsize) / MB
  if (free < Math.min(freeSpace, LAST)) throw new Refusal('服务器磁盘空间不足，暂时只能删除', 409)
  if (free < freeSpace && what === 'add') throw new Refusal('服务器磁盘空间不足，暂时只能修改和删除', 409)
}
