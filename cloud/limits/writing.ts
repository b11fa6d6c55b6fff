/** What somebody writes in a day has a bound, as his files have; and a disk that fills up is left to those who tidy up. */
import { statfsSync } from 'node:fs'
import { MB } from '#model/files.ts'
import { now, startOfChinaDay } from '#model/clock.ts'
import type { Settings } from '#cloud/settings.ts'
import { Refusal, sql, type Database } from '#cloud/store/index.ts'

interface Writer {
  db: Database
  me: { uid: string }
  settings: Settings
}

/** Runs a write in a transaction that ends when it has written too much. Whoever deletes is never kept from it. */
export async function writing<T>(
  { db, me, settings }: Writer,
  what: 'add' | 'change' | 'delete',
  work: (tx: Database) => Promise<T>,
): Promise<T> {
  if (what === 'delete') return db.transaction(work)
  // a database server has a disk of its own
  if (what === 'add' && !settings.databaseUrl) refuseOnFullDisk(settings)
  return db.transaction(async (tx) => {
    let bytes = 0
    const result = await work(counted(tx, (more) => (bytes += more)))
    if (bytes) await takeForToday(tx, me.uid, bytes, settings)
    return result
  })
}

const counted = (db: Database, wrote: Database['wrote']): Database => ({
  ...db,
  wrote,
  transaction: (work) => db.transaction((inner) => work(counted(inner, wrote))),
})

async function takeForToday(tx: Database, uid: string, bytes: number, { demo, writeSpace, demoWriteSpace }: Settings) {
  const [day, limit] = [startOfChinaDay(now()), (uid === demo.id ? demoWriteSpace : writeSpace) * MB]
  const [taken] = await tx.query<{ bytes: number }>(sql`
    insert into write_space as known (uid, day, bytes) values (${uid}::text, ${day}::numeric, ${bytes}::numeric)
    on conflict (uid) do update set day = excluded.day,
      bytes = excluded.bytes + case when known.day = excluded.day then known.bytes else 0 end
    returning bytes`)
  if (taken!.bytes > limit) throw new Refusal('今天写入的数据已达上限，请明天再试', 409)
}

/** What is added then would soon leave no room for anything. */
export function refuseOnFullDisk({ dataDir, freeSpace }: Pick<Settings, 'dataDir' | 'freeSpace'>) {
  const { bavail, bsize } = statfsSync(dataDir)
  if (bavail * bsize < freeSpace * MB) throw new Refusal('服务器磁盘空间不足，暂时只能修改和删除', 409)
}
