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
  await db.transaction(async (tx) => {
    await tx.query(
      sql`select pg_advisory_xact_lock(hashtext('collections')), set_config('statement_timeout', '0', true)`,
    )
    const there = await columns(tx)
    for (const [tbname, keys] of wanted) {
      const present = there.get(tbname)
      const missing = [...keys].filter((key) => !present?.has(key))
      if (!present) await create(tx, tbname, missing)
      else if (missing.length)
        await tx.query(
          sql`alter table ${name(tbname)} ${joined(
            missing.map((key) => sql`add ${keyColumn(key)}`),
            ', ',
          )}`,
        )
      for (const key of missing) await index(tx, tbname, key)
    }
    for (const one of collections) {
      if (typeof one === 'string') continue
      for (const field of one.numbers ?? []) await indexNumbers(tx, one.name, field)
      for (const [field, key] of one.waiting ?? []) await indexWaiting(tx, one.name, field, key)
      for (const field of one.times ?? []) await indexTimes(tx, one.name, field)
    }
  })
  const known = db.collections as Map<string, readonly string[]>
  for (const [tbname, keys] of wanted) known.set(tbname, [...keys])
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
}

const keyColumn = (key: string): Sql =>
  sql`${name(key)} text collate "C" generated always as (ref(doc -> ${literal(key)})) stored`

async function index(tx: Database, tbname: string, key: string) {
  await tx.query(sql`
    create index on ${name(tbname)} (${name(key)}, register_date desc nulls last, _id desc)
    where ${name(key)} is not null`)
}

async function indexNumbers(tx: Database, tbname: string, field: string) {
  await tx.query(sql`
    create index if not exists ${name(`${tbname}_${field}_numbers`)} on ${name(tbname)}
    (gid, numbered(doc -> ${literal(field)}) collate "C" desc nulls last)`)
}

/** As an index knows it: a condition with bound values would not use one. */
export const isWaiting = (field: string): Sql => sql`doc ->> ${literal(field)} = ''`

async function indexWaiting(tx: Database, tbname: string, field: string, key: string) {
  await tx.query(sql`
    create index if not exists ${name(`${tbname}_${field}_waiting`)} on ${name(tbname)}
    (${name(key)}, register_date, _id) where ${isWaiting(field)}`)
}

/** As its index knows it, too. */
export const timeIn = (field: string): Sql => sql`num(doc -> ${literal(field)})`

async function indexTimes(tx: Database, tbname: string, field: string) {
  await tx.query(sql`
    create index if not exists ${name(`${tbname}_${field}_times`)} on ${name(tbname)} (gid, (${timeIn(field)}))`)
}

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
