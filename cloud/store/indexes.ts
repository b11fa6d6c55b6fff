/** Names the indexes of each table, and builds missing ones when the server starts. */
import { isWaiting, OPEN, piecesIn, timeIn, type Described } from './collections.ts'
import { isOutOfReach } from './unreachable.ts'
import { literal, name, sql } from './sql.ts'
import type { Database, Indexed, Sql } from './types.ts'

interface Index {
  name: string
  on: Sql
}

export const indexesOf = (
  { name: tbname, numbers = [], waiting = [], times = [], parts = [], listsOpen }: Described,
  keys: Indexed['keys'],
): Index[] => [
  ...numbers.map((field) => ({
    name: `${tbname}_${field}_numbers`,
    on: sql`${name(tbname)} (gid, numbered(doc -> ${literal(field)}) collate "C" desc nulls last)`,
  })),
  ...waiting.map(([field, key]) => ({
    name: `${tbname}_${field}_waiting`,
    on: sql`${name(tbname)} ((${keys.get(key)!}), register_date, _id) where ${isWaiting(field)}`,
  })),
  ...times.map((field) => ({
    name: `${tbname}_${field}_times`,
    on: sql`${name(tbname)} (gid, (${timeIn(field)}) desc nulls last, register_date desc nulls last, _id desc)`,
  })),
  ...parts.map((field) => ({
    name: `${tbname}_${field}_parts`,
    on: sql`${name(tbname)} using gin (${piecesIn(field)})`,
  })),
  ...(listsOpen
    ? [
        {
          name: `${tbname}_open`,
          on: sql`${name(tbname)} (gid, register_date desc nulls last, _id desc) where ${OPEN}`,
        },
      ]
    : []),
]

export const keyIndex = (tbname: string, key: string, value: Sql): Index => ({
  name: `${tbname}_${key}_key`,
  on: sql`${name(tbname)} ((${value}), register_date desc nulls last, _id desc) where ${value} is not null`,
})

export const createIndex = (db: Database, { name: index, on }: Index) =>
  db.query(sql`create index if not exists ${name(index)} on ${on}`)

/** Builds missing indexes: in the embedded database before users can work, on a PostgreSQL server while they work. */
export async function addIndexes(db: Database, wanted: Index[]): Promise<void> {
  const missing = await missingOf(db, wanted)
  if (db.concurrency === 1) for (const index of missing) await createIndex(db, index)
  else if (missing.length)
    void db
      .withoutTimeLimit((own) => buildIndexes(own, missing))
      .catch((error) => {
        // the server builds the missing indexes at its next start
        if (!isOutOfReach(error)) console.error(new Date().toISOString(), error)
      })
}

async function missingOf(db: Database, wanted: Index[]) {
  const rows = await db.query<{ name: string }>(sql`
    select relname::text as name from pg_index join pg_class on pg_class.oid = indexrelid
    where indisvalid and relnamespace = current_schema()::regnamespace`)
  const existing = new Set(rows.map((row) => row.name))
  return wanted.filter((index) => !existing.has(index.name))
}

async function buildIndexes(db: Database, wanted: Index[]) {
  // One process builds at a time, and the others ask for the lock each second. A query that waits for the lock would
  // block the build: the build goes on only when all running queries have ended.
  const takeLock = async () =>
    (await db.query<{ mine: boolean }>(sql`select pg_try_advisory_lock(hashtext('indexes')) as mine`))[0].mine
  while (!(await takeLock())) await new Promise((resolve) => setTimeout(resolve, 1000))
  for (const { name: index, on } of await missingOf(db, wanted)) {
    // a build that was broken off leaves an index that finds nothing
    await db.query(sql`drop index concurrently if exists ${name(index)}`)
    await db.query(sql`create index concurrently ${name(index)} on ${on}`)
  }
}
