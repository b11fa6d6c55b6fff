/** For `npm run move`: copies all records of the embedded database to a PostgreSQL server, or none. */
import { joined, name, sql } from './sql.ts'
import type { Database, Sql } from './types.ts'

const RECORDS_AT_ONCE = 5_000
const BYTES_AT_ONCE = 16_000_000

interface Steps {
  /** Returns whether the records on the PostgreSQL server may be deleted. Its tables are locked until the end. */
  mayReplace: (tx: Database) => Promise<boolean>
  onTableCopied: (tbname: string, count: number) => void
  onAllStored: () => void
}

export async function moveRecords(from: Database, to: Database, steps: Steps): Promise<boolean> {
  const tables = await tablesOf(from)
  const all = joined(
    tables.map(({ table }) => table),
    ', ',
  )
  return to.withoutTimeLimit(async (own) => {
    const isDone = await own.transaction(async (tx) => {
      await tx.query(sql`lock table ${all}`)
      if (!(await steps.mayReplace(tx))) return false
      await tx.query(sql`truncate ${all}`)
      for (const table of tables) {
        for (const piece of await piecesOf(from, table)) await copy(from, tx, table, piece)
        const [sentSum, storedSum] = [await sumOf(from, table), await sumOf(tx, table)]
        if (sentSum.count !== storedSum.count || sentSum.sum !== storedSum.sum)
          throw new Error(`${table.tbname} did not arrive as it was: nothing was moved.`)
        steps.onTableCopied(table.tbname, storedSum.count)
      }
      // without this, `isUnchangedSince` would take the move for a user's save
      await tx.query(sql`update migrations set name = name`)
      return true
    })
    if (!isDone) return false
    steps.onAllStored()
    for (const { table } of tables) await own.query(sql`analyze ${table}`)
    return true
  })
}

interface Table {
  tbname: string
  table: Sql
  columns: Sql
}

/** Leaves out `migrations`, in which each database lists the scripts that have run on it. */
async function tablesOf(db: Database): Promise<Table[]> {
  const rows = await db.query<{ tbname: string; columns: string }>(sql`
    select relname::text as tbname, json_agg(attname order by attnum)::text as columns
    from pg_class join pg_attribute on attrelid = pg_class.oid
    where relkind = 'r' and relnamespace = current_schema()::regnamespace and relname <> 'migrations'
      and attnum > 0 and attgenerated = '' and not attisdropped
    group by relname order by relname`)
  return rows.map(({ tbname, columns }) => ({
    tbname,
    table: name(tbname),
    columns: joined((JSON.parse(columns) as string[]).map(name), ', '),
  }))
}

interface Piece {
  first: string
  last: string
}

/** Ranges of records by their place on the disk (`ctid`), each small enough to be copied at once. */
const piecesOf = (db: Database, { table }: Table) =>
  db.query<Piece>(sql`
    select min(place)::text as first, max(place)::text as last
    from (
      select ctid as place, (row_number() over places - 1) / ${RECORDS_AT_ONCE}::int as piece_by_count,
        sum(octet_length(one::text)) over places / ${BYTES_AT_ONCE}::int as piece_by_size
      from ${table} as one window places as (order by ctid)
    ) as placed
    group by piece_by_count, piece_by_size order by min(place)`)

async function copy(from: Database, to: Database, { table, columns }: Table, { first, last }: Piece) {
  const [{ records }] = await from.query<{ records: string }>(sql`
    select json_agg(one)::text as records
    from (select ${columns} from ${table} where ctid between ${first}::tid and ${last}::tid) as one`)
  await to.query(sql`
    insert into ${table} (${columns}) select ${columns} from json_populate_recordset(null::${table}, ${records}::json)`)
}

async function sumOf(db: Database, { table, columns }: Table) {
  const [found] = await db.query<{ count: number; sum: string }>(sql`
    select count(*) as count, coalesce(sum(('x' || left(md5(one::text), 15))::bit(60)::bigint), 0)::text as sum
    from (select ${columns} from ${table}) as one`)
  return found
}
