import { addIndexes, createIndex, indexesOf, keyIndex } from './indexes.ts'
import { joined, literal, name, sql } from './sql.ts'
import { Refusal, type Database, type Indexed, type Sql } from './types.ts'

/**
 * A collection by its name, or with the fields by which its records are looked up across companies (a staff record
 * by `name_fid`, say): each gets an index. `_id`, `gid`, `uid`, `sid` and `register_date` always have one. `numbers`
 * are the fields with document numbers, of which a company asks for the greatest. `waiting` are fields that are empty
 * until somebody has dealt with the record, each with the key by which he finds the oldest first. `times` are the fields
 * with times of which a company asks for a span, or for the latest. `parts` are those of which people know only a part.
 * Where records are `settled`, a company asks for those that are open.
 */
export type Collection =
  | string
  | {
      name: string
      keys: string[]
      numbers?: string[]
      waiting?: [field: string, key: string][]
      times?: string[]
      parts?: string[]
      settled?: boolean
    }
export type Described = Exclude<Collection, string>

const KEYS = ['gid', 'uid', 'sid']

/** Makes what is missing. Only collections named here can be read or written. */
export async function ensureCollections(db: Database, collections: Collection[]): Promise<void> {
  const wanted = new Map<string, Described>()
  for (const one of collections) {
    const described = typeof one === 'string' ? { name: one, keys: [] } : one
    const before = wanted.get(described.name)
    const keys = [...new Set([...(before?.keys ?? KEYS), ...described.keys])]
    wanted.set(described.name, { ...before, ...described, keys })
  }
  await db.transaction(async (tx) => {
    await tx.query(sql`select pg_advisory_xact_lock(hashtext('collections'))`)
    const there = await columns(tx)
    for (const one of wanted.values()) if (!there.has(one.name)) await create(tx, one)
  })
  const there = await columns(db)
  const known = db.collections as Map<string, Indexed>
  const indexes = [...wanted.values()].flatMap((one) => {
    const columns = there.get(one.name)!
    const keys = new Map(one.keys.map((key) => [key, columns.has(key) ? name(key) : keyIn(key)]))
    const parts = new Map(one.parts?.map((field) => [field, piecesIn(field)]))
    known.set(one.name, { keys, parts, times: one.times ?? [] })
    const later = one.keys.filter((key) => !columns.has(key))
    return [...indexesOf(one, keys), ...later.map((key) => keyIndex(one.name, key, keyIn(key)))]
  })
  await addIndexes(db, indexes)
}

/** A key that came later has no column: adding one writes the whole table anew, and nobody could use it meanwhile. */
const keyIn = (key: string): Sql => sql`ref(doc -> ${literal(key)})`

async function columns(tx: Database) {
  const rows = await tx.query<{ tbname: string; columns: string }>(sql`
    select table_name::text as tbname, string_agg(column_name::text, chr(10)) as columns
    from information_schema.columns where table_schema = current_schema() group by table_name`)
  return new Map(rows.map((row) => [row.tbname, new Set(row.columns.split('\n'))]))
}

/**
 * What records are found and ordered by stands in columns that follow the document by themselves. So a change of any
 * other field leaves every index alone.
 */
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

/** As an index knows it: a condition with bound values would not use one. */
export const isWaiting = (field: string): Sql => sql`doc ->> ${literal(field)} = ''`

/**
 * Something is left of a debt or a job: nobody has settled it, or only a part. What costs nothing is never open. Its
 * index, too, knows it by these very words; of a comparison the planner expects that it finds few.
 */
export const OPEN: Sql = sql`
  case when coalesce(num(doc -> 'rest'), 0) <> 0 or (coalesce(num(doc -> 'used'), 0) <> 1
    and coalesce(num(doc -> 'dueAmount'), 1) <> 0 and doc -> 'dueAmount' is distinct from '""') then 1 end = 1`

/** As its index knows it, too. */
export const timeIn = (field: string): Sql => sql`num(doc -> ${literal(field)})`

export const piecesIn = (field: string): Sql => sql`pieces(doc -> ${literal(field)}, 1)`

/** One collection as statements name it; a name that nobody made known leads nowhere. */
export interface Source extends Indexed {
  table: Sql
  /** The first part of a field path; a field that isn't shown reads as missing, wherever it is named. */
  shows?: (field: string) => boolean
  /** Another collection, whose records these refer to: what of it may be named, and which of its rows count. */
  other: (tbname: string) => Source & { rows?: Sql }
}

export function sourceOf(db: Database, tbname: string): Source {
  const indexed = db.collections.get(tbname)
  if (!indexed) throw new Refusal(`没有数据表 ${String(tbname).slice(0, 60)}`, 400)
  return { table: name(tbname), ...indexed, other: (name) => sourceOf(db, name) }
}
