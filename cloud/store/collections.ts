import { joined, literal, name, sql } from './sql.ts'
import { Refusal, type Database, type Sql } from './types.ts'

/**
 * A collection by its name, or with the fields by which its records are looked up across companies (a staff record
 * by `name_fid`, say): each gets an index. `_id`, `gid`, `uid`, `sid` and `register_date` always have one. `numbers`
 * are the fields with document numbers, of which a company asks for the greatest. `waiting` are fields that are empty
 * until somebody has dealt with the record, each with the key by which he finds the oldest first. `times` are the fields
 * with times of which a company asks for a span.
 */
export type Collection =
  | string
  | { name: string; keys: string[]; numbers?: string[]; waiting?: [field: string, key: string][]; times?: string[] }

const KEYS = ['gid', 'uid', 'sid']

/** Makes what is missing. Only collections named here can be read or written. */
export async function ensureCollections(db: Database, collections: Collection[]): Promise<void> {
  const wanted = new Map<string, Set<string>>()
  for (const one of collections) {
    const { name, keys } = typeof one === 'string' ? { name: one, keys: [] } : one
    wanted.set(name, new Set([...(wanted.get(name) ?? KEYS), ...keys]))
  }
  await alone(db, async (tx) => {
    const there = await columns(tx)
    for (const [tbname, keys] of wanted) if (!there.has(tbname)) await create(tx, tbname, [...keys])
  })
  // others may be at work on what is there: each change locks one table alone, and only one that lacks something
  for (const change of await changes(db, wanted, collections)) await alone(db, change)
  const known = db.collections as Map<string, readonly string[]>
  for (const [tbname, keys] of wanted) known.set(tbname, [...keys])
}

type Change = (tx: Database) => Promise<unknown>

const alone = (db: Database, change: Change) =>
  db.transaction(async (tx) => {
    await tx.query(
      sql`select pg_advisory_xact_lock(hashtext('collections')), set_config('statement_timeout', '0', true)`,
    )
    await change(tx)
  })

async function changes(db: Database, wanted: Map<string, Set<string>>, collections: Collection[]): Promise<Change[]> {
  const [there, known] = [await columns(db), await indexes(db)]
  const keys = [...wanted].flatMap(([tbname, keys]) =>
    [...keys]
      .filter((key) => !there.get(tbname)!.has(key))
      .map(
        (key): Change =>
          (tx) =>
            addKey(tx, tbname, key),
      ),
  )
  const others = collections
    .flatMap((one) => (typeof one === 'string' ? [] : indexesOf(one)))
    .filter((index) => !known.has(index.name))
    .map(
      ({ name: index, on }): Change =>
        (tx) =>
          tx.query(sql`create index if not exists ${name(index)} on ${on}`),
    )
  return [...keys, ...others]
}

async function indexes(db: Database) {
  const rows = await db.query<{ name: string }>(sql`
    select indexname::text as name from pg_indexes where schemaname = current_schema()`)
  return new Set(rows.map((row) => row.name))
}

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
async function create(tx: Database, tbname: string, keys: string[]) {
  await tx.query(sql`
    create table ${name(tbname)} (
      doc jsonb not null,
      _id text collate "C" generated always as (ref(doc -> '_id')) stored primary key,
      register_date numeric generated always as (num(doc -> 'register_date')) stored,
      ${joined(keys.map(keyColumn), ', ')}
    )`)
  await tx.query(sql`create index on ${name(tbname)} (register_date desc nulls last, _id desc)`)
  for (const key of keys) await index(tx, tbname, key)
}

async function addKey(tx: Database, tbname: string, key: string) {
  // another process that starts may have been quicker
  if ((await columns(tx)).get(tbname)!.has(key)) return
  await tx.query(sql`alter table ${name(tbname)} add ${keyColumn(key)}`)
  await index(tx, tbname, key)
}

const keyColumn = (key: string): Sql =>
  sql`${name(key)} text collate "C" generated always as (ref(doc -> ${literal(key)})) stored`

async function index(tx: Database, tbname: string, key: string) {
  await tx.query(sql`
    create index on ${name(tbname)} (${name(key)}, register_date desc nulls last, _id desc)
    where ${name(key)} is not null`)
}

/** The indexes of a collection's own, by their names. */
const indexesOf = ({ name: tbname, numbers = [], waiting = [], times = [] }: Exclude<Collection, string>) => [
  ...numbers.map((field) => ({
    name: `${tbname}_${field}_numbers`,
    on: sql`${name(tbname)} (gid, numbered(doc -> ${literal(field)}) collate "C" desc nulls last)`,
  })),
  ...waiting.map(([field, key]) => ({
    name: `${tbname}_${field}_waiting`,
    on: sql`${name(tbname)} (${name(key)}, register_date, _id) where ${isWaiting(field)}`,
  })),
  ...times.map((field) => ({ name: `${tbname}_${field}_times`, on: sql`${name(tbname)} (gid, (${timeIn(field)}))` })),
]

/** As an index knows it: a condition with bound values would not use one. */
export const isWaiting = (field: string): Sql => sql`doc ->> ${literal(field)} = ''`

/** As its index knows it, too. */
export const timeIn = (field: string): Sql => sql`num(doc -> ${literal(field)})`

/** One collection as statements name it; a name that nobody made known leads nowhere. */
export interface Source {
  table: Sql
  keys: readonly string[]
  /** The first part of a field path; a field that isn't shown reads as missing, wherever it is named. */
  shows?: (field: string) => boolean
  /** Another collection, whose records these refer to: what of it may be named, and which of its rows count. */
  other: (tbname: string) => Source & { rows?: Sql }
}

export function sourceOf(db: Database, tbname: string): Source {
  const keys = db.collections.get(tbname)
  if (!keys) throw new Refusal(`没有数据表 ${String(tbname).slice(0, 60)}`, 400)
  return { table: name(tbname), keys, other: (name) => sourceOf(db, name) }
}
