import { isEmptyFilter, RECORD_KEY, type Doc, type Filter } from '#model/request.ts'
import { claimKeys, saveKeyOf } from './save-keys.ts'
import { sourceOf } from './collections.ts'
import { where } from './filter.ts'
import { newId } from './ids.ts'
import { partsOf } from './path.ts'
import { valueInTime } from './time-limit.ts'
import { showsIn } from './view.ts'
import { all, combined, json, sql } from './sql.ts'
import { Refusal, type Database, type Sql, type View } from './types.ts'

export interface Inserted {
  /** In the order of the records. */
  ids: string[]
  /** How many are new. A form that is sent again gets the id of the first time, and nothing is stored. */
  added: number
}

/** Stores the records as they are, without any check. An empty `_id` is replaced by a new one. */
export async function insert(db: Database, tbname: string, docs: Doc[]): Promise<Inserted> {
  const { table } = sourceOf(db, tbname)
  const records = docs.map((doc) => {
    const { [RECORD_KEY]: key, ...fields } = asContent(doc)
    return {
      key: typeof key === 'string' && key ? saveKeyOf(fields, key) : undefined,
      fields: { ...fields, _id: idFor(fields) },
    }
  })
  return db.transaction(async (tx) => {
    const keyed = records.filter(({ key }) => key)
    const claims = await claimKeys(tx, tbname, new Map(keyed.map(({ key, fields }) => [key!, fields._id])))
    const ids = records.map(({ key, fields }) => (key ? claims.get(key)!._id : fields._id))
    const fresh = records.filter(({ fields }, i) => ids[i] === fields._id).map(({ fields }) => fields)
    if (fresh.length)
      await changes(tx, sql`insert into ${table} (doc) select jsonb_array_elements(${json(fresh)})`).catch(taken)
    return { ids, added: fresh.length }
  })
}

function idFor({ _id }: Doc): string {
  if (_id === undefined || _id === null || _id === '') return newId()
  if (typeof _id !== 'string' || _id.length > 100) throw new Refusal('_id 有误', 400)
  return _id
}

function taken(error: { code?: string }): never {
  throw error.code === '23505' ? new Refusal('记录已存在', 409) : error
}

/**
 * Merges the fields of `content` into every matching record and tells how many there were. `view` limits the records
 * to those that the caller may change and the filter to the fields that he may see; without it nothing is limited.
 */
export async function update(db: Database, tbname: string, filter: Filter, content: Doc, view?: View): Promise<number> {
  const { $push: lists = {}, _id, [RECORD_KEY]: _key, ...fields } = asContent(content, ['$push'])
  const doc = limitedFor(
    view,
    combined([sql`doc`, json(fields), ...Object.entries(asContent(lists)).map(appended)], '||'),
  )
  const statement = sql`update ${sourceOf(db, tbname).table} set doc = ${doc} where ${within(db, tbname, filter, view)}`
  return countUnlessLong(await changes(db, statement), view)
}

/** Refuses a change by which a record has become too long, bit by bit. Returns the number of records. */
function countUnlessLong({ n, longest }: Changes, view?: View): number {
  if (longest > (view?.longest ?? 4 * LONGEST_RECORD)) throw new Refusal('内容过长', 413)
  return n
}

/** A user's change ends when it takes too long; the server's own changes are always completed. */
const limitedFor = (view: View | undefined, value: Sql) => (view ? valueInTime(value) : value)

/** A list field with the new elements at its end; an empty field becomes a list. */
function appended([field, value]: [string, unknown]): Sql {
  const each = typeof value === 'object' && value !== null && '$each' in value ? value.$each : [value]
  if (!Array.isArray(each)) throw new Refusal('$each 需要一个列表', 400)
  const old = sql`doc -> ${field}::text`
  return sql`
    jsonb_build_object(${field}::text, case when coalesce(${old}, 'null') in ('null', '""') then '[]' else ${old} end || ${json(each)})`
}

/** Merges each document's fields into the record with its id; for the server's own use, on rows that it has locked. */
export async function merge(tx: Database, tbname: string, docs: Doc[]): Promise<void> {
  if (!docs.length) return
  const fields = Object.fromEntries(docs.map(({ _id, ...one }) => [_id, asContent(one)]))
  await changes(
    tx,
    sql`update ${sourceOf(tx, tbname).table} set doc = doc || (${json(fields)} -> _id)
    where _id = any(${Object.keys(fields)}::text[])`,
  )
}

/** Deletes the matching records and tells how many there were; refuses an empty filter. */
export async function remove(db: Database, tbname: string, filter: Filter, view?: View): Promise<number> {
  if (isEmptyFilter(filter)) throw new Refusal('删除条件为空', 400)
  const doomed = sql`${within(db, tbname, filter, view)} and ${limitedFor(view, sql`true`)}`
  return changed({ ...db, wrote: undefined }, sql`delete from ${sourceOf(db, tbname).table} where ${doomed}`)
}

/**
 * Makes a record its owner's default, as a user's main company. `filter` has its `_id`, and beside it the owner.
 * `content` has the flags that all his other records get: `{ main_bit: 0 }`. Returns how many of these have changed.
 */
export async function makeDefault(
  db: Database,
  tbname: string,
  filter: Filter,
  content: Doc,
  view?: View,
): Promise<number> {
  const { _id, ...owner } = filter
  const { _id: _same, ...cleared } = asContent(content)
  if (typeof _id !== 'string' || isEmptyFilter(owner)) throw new Refusal('默认记录条件不完整', 400)
  const { table } = sourceOf(db, tbname)
  return db.transaction(async (tx) => {
    // of two records made the default at the same moment, the later stays it
    await tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, owner])}::text, 0))`)
    // if another record was made the default a moment ago, the flags of this one were cleared: it gets them back
    const flags = Object.fromEntries(Object.keys(cleared).map((field) => [field, '1']))
    const kept = await changed(
      tx,
      sql`update ${table} set doc = doc || case when doc @> ${json(cleared)} then ${json(flags)} else '{}' end
        where ${within(tx, tbname, filter, view)}`,
    )
    if (!kept) {
      // another owner's record leaves this owner's flags alone
      const found = await tx.query(sql`select from ${table} where ${within(tx, tbname, { _id }, view)}`)
      if (found.length) return 0
      throw new Refusal('没有找到记录', 404)
    }
    const others = all([within(tx, tbname, { ...owner, _id: { $ne: _id } }, view), sql`not doc @> ${json(cleared)}`])
    const doc = valueInTime(sql`doc || ${json(cleared)}`)
    return countUnlessLong(await changes(tx, sql`update ${table} set doc = ${doc} where ${others}`), view)
  })
}

function within(db: Database, tbname: string, filter: Filter, view: View = { rows: {} }): Sql {
  const source = sourceOf(db, tbname)
  if (!view.rows) return sql`false`
  const conditions = [where(filter, { ...source, shows: showsIn(view) }), where(view.rows, source)]
  if (view.except) conditions.push(sql`(${where(view.except, source)}) is not true`)
  return all(conditions)
}

const changed = async (db: Database, statement: Sql) => (await changes(db, statement)).n

/** Bytes on the disk that each record takes beside its text, with the indexes. */
const ROW = 500

/** How many records a statement changes, and the bytes of the longest. */
interface Changes {
  n: number
  longest: number
}

async function changes(db: Database, statement: Sql): Promise<Changes> {
  const [counted] = await db.query<Changes & { bytes: number }>(sql`
    with changed as (${statement} returning pg_column_size(doc) as bytes)
    select count(*) as n, coalesce(max(bytes), 0) as longest, coalesce(sum(bytes), 0) as bytes from changed`)
  db.wrote?.(counted!.bytes + ROW * counted!.n)
  return counted!
}

/** Characters of a record: an answer must have room for ten of them, so that their user can at least delete them. */
const LONGEST_RECORD = 2_000_000

/** Refuses field names with dots: such a field could be stored, but never found. */
function asContent(content: unknown, operators: string[] = []): Doc {
  if (typeof content !== 'object' || content === null || Array.isArray(content)) throw new Refusal('记录内容有误', 400)
  for (const field of Object.keys(content)) {
    if (!operators.includes(field) && partsOf(field).length > 1)
      throw new Refusal(`字段名有误: ${field.slice(0, 60)}`, 400)
  }
  refuseLong(content)
  return content
}

export function refuseLong(content: object) {
  if (JSON.stringify(content).length > LONGEST_RECORD) throw new Refusal('内容过长', 413)
}
