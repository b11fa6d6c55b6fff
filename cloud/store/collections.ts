import { addIndexes, createIndex, indexesOf, keyIndex } from './indexes.ts'
import { joined, literal, name, sql } from './sql.ts'
import { Refusal, type Database, type Indexed, type Sql } from './types.ts'

/** A table's name, or an object that adds indexes to those on `_id`, `gid`, `uid`, `sid`, `register_date`. */
export type Collection =
  | string
  | {
      name: string
      /** Fields with an id or a number by which records are looked up, such as `name_fid` of the staff. */
      keys: string[]
      /** Fields with document numbers: a new record gets the one after the greatest of its company. */
      numbers?: string[]
      /** Fields such as `receipTime`, empty until a message reaches its receiver. `key` is the field with his id. */
      waiting?: [field: string, key: string][]
      /** Fields with times, by which users search and sort. */
      times?: string[]
      /** Fields that users search by a part of the text. */
      parts?: string[]
      /** Whether users list those debts or jobs of this table that are still open. */
      listsOpen?: boolean
    }
export type Described = Exclude<Collection, string>

const KEYS = ['gid', 'uid', 'sid']

/** Creates missing tables and indexes at the server's start. Requests can reach only the tables in `collections`. */
export async function ensureCollections(db: Database, collections: Collection[]): Promise<void> {
  const tables = new Map<string, Described>()
  for (const one of collections) {
    const described = typeof one === 'string' ? { name: one, keys: [] } : one
    const sameTable = tables.get(described.name)
    const keys = [...new Set([...(sameTable?.keys ?? KEYS), ...described.keys])]
    tables.set(described.name, { ...sameTable, ...described, keys })
  }
  await db.transaction(async (tx) => {
    await tx.query(sql`select pg_advisory_xact_lock(hashtext('collections'))`)
    const existing = await columns(tx)
    for (const one of tables.values()) if (!existing.has(one.name)) await create(tx, one)
  })
  const columnsByTable = await columns(db)
  const indexedTables = db.collections as Map<string, Indexed>
  const indexes = [...tables.values()].flatMap((one) => {
    const columns = columnsByTable.get(one.name)!
    const keys = new Map(one.keys.map((key) => [key, columns.has(key) ? name(key) : keyIn(key)]))
    const parts = new Map(one.parts?.map((field) => [field, piecesIn(field)]))
    indexedTables.set(one.name, { keys, parts, times: one.times ?? [] })
    const keysWithoutColumn = one.keys.filter((key) => !columns.has(key))
    return [...indexesOf(one, keys), ...keysWithoutColumn.map((key) => keyIndex(one.name, key, keyIn(key)))]
  })
  await addIndexes(db, indexes)
}

/** SQL for a key. An existing table gets no column for a new key: PostgreSQL would lock and rewrite the table. */
const keyIn = (key: string): Sql => sql`ref(doc -> ${literal(key)})`

async function columns(tx: Database) {
  const rows = await tx.query<{ tbname: string; columns: string }>(sql`
    select table_name::text as tbname, string_agg(column_name::text, chr(10)) as columns
    from information_schema.columns where table_schema = current_schema() group by table_name`)
  return new Map(rows.map((row) => [row.tbname, new Set(row.columns.split('\n'))]))
}

/** Each key gets a column of its own, with an index. An index on `doc` would be updated when any field changes. */
async function create(tx: Database, collection: Described) {
  const { name: tbname, keys } = collection
  await tx.query(sql`
    create table ${name(tbname)} (
      doc jsonb not null,
      _id text collate "C" generated always as (ref(doc -> '_id')) stored primary key,
      register_date numeric generated always as (num(doc -> 'register_date')) stored,
      ${joined(keys.map(keyColumn), ', ')}
    )`)
  await tx.query(sql`create index on ${name(tbname)} (register_date desc nulls last, _id desc)`)
  const columns = new Map(keys.map((key) => [key, name(key)]))
  for (const key of keys) await createIndex(tx, keyIndex(tbname, key, name(key)))
  for (const index of indexesOf(collection, columns)) await createIndex(tx, index)
}

const keyColumn = (key: string): Sql => sql`${name(key)} text collate "C" generated always as (${keyIn(key)}) stored`

/** Indexes and queries share this SQL: PostgreSQL uses an index only if both have the same expression. */
export const isWaiting = (field: string): Sql => sql`doc ->> ${literal(field)} = ''`

/** Finds debts and jobs that are not fully settled. `case … end = 1` makes the planner prefer the index. */
export const OPEN: Sql = sql`
  case when coalesce(num(doc -> 'rest'), 0) <> 0 or (coalesce(num(doc -> 'used'), 0) <> 1
    and coalesce(num(doc -> 'dueAmount'), 1) <> 0 and doc -> 'dueAmount' is distinct from '""') then 1 end = 1`

export const timeIn = (field: string): Sql => sql`num(doc -> ${literal(field)})`

export const piecesIn = (field: string): Sql => sql`pieces(doc -> ${literal(field)}, 1)`

export interface Source extends Indexed {
  table: Sql
  /** Whether the user may see this field. A hidden field seems to be missing, wherever his request names it. */
  shows?: (field: string) => boolean
  /** A table to which these records refer, with the fields and rows that the user may see. */
  tableNamed: (tbname: string) => Source & { rows?: Sql }
}

export function sourceOf(db: Database, tbname: string): Source {
  const indexed = db.collections.get(tbname)
  if (!indexed) throw new Refusal(`没有数据表 ${String(tbname).slice(0, 60)}`, 400)
  return { table: name(tbname), ...indexed, tableNamed: (name) => sourceOf(db, name) }
}
