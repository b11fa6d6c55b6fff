import { isEmptyFilter, RECORD_KEY, type Doc, type Filter } from '#model/request.ts'
import { claimKeys, saveKeyOf } from './save-keys.ts'
import { sourceOf } from './collections.ts'
import { where } from './filter.ts'
import { newId } from './ids.ts'
import { partsOf } from './path.ts'
import { valueWithinTimeLimit } from './time-limit.ts'
import { showsIn } from './view.ts'
import { all, combined, json, sql } from './sql.ts'
import { Refusal, type Database, type Sql, type View } from './types.ts'

interface Inserted {
  /** The ids, in the order of the records. */
  ids: string[]
  /** How many are new. A form that is sent twice is stored only once, and gets the same id again. */
  added: number
}

/** Stores the records without a check of rights. Those without an `_id` get one. */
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
    const newRecords = records.filter(({ fields }, i) => ids[i] === fields._id).map(({ fields }) => fields)
    if (newRecords.length)
      await runAndMeasure(tx, sql`insert into ${table} (doc) select jsonb_array_elements(${json(newRecords)})`).catch(
        refuseTakenId,
      )
    return { ids, added: newRecords.length }
  })
}

function idFor({ _id }: Doc): string {
  if (_id === undefined || _id === null || _id === '') return newId()
  if (typeof _id !== 'string' || _id.length > 100) throw new Refusal('_id 有误', 400)
  return _id
}

function refuseTakenId(error: { code?: string }): never {
  throw error.code === '23505' ? new Refusal('记录已存在', 409) : error
}

/** Changes fields on all matching records, or on those that `view` lets the user change. Returns how many changed. */
export async function update(db: Database, tbname: string, filter: Filter, content: Doc, view?: View): Promise<number> {
  const { $push: lists = {}, _id, [RECORD_KEY]: _key, ...fields } = asContent(content, ['$push'])
  const doc = limitedFor(
    view,
    combined([sql`doc`, json(fields), ...Object.entries(asContent(lists)).map(appended)], '||'),
  )
  const statement = sql`update ${sourceOf(db, tbname).table} set doc = ${doc} where ${writableRows(db, tbname, filter, view)}`
  return countUnlessTooLong(await runAndMeasure(db, statement), view)
}

/** Many short changes can make a record too long, though each of them is allowed. */
function countUnlessTooLong({ n, longest }: Changes, view?: View): number {
  if (longest > (view?.longest ?? 4 * LONGEST_RECORD)) throw new Refusal('内容过长', 413)
  return n
}

/** A user's change ends when it takes too long; for the server's own changes there is no such limit. */
const limitedFor = (view: View | undefined, value: Sql) => (view ? valueWithinTimeLimit(value) : value)

/** Adds elements at the end of a list field; an empty field becomes a list. */
function appended([field, value]: [string, unknown]): Sql {
  const each = typeof value === 'object' && value !== null && '$each' in value ? value.$each : [value]
  if (!Array.isArray(each)) throw new Refusal('$each 需要一个列表', 400)
  const old = sql`doc -> ${field}::text`
  return sql`
    jsonb_build_object(${field}::text, case when coalesce(${old}, 'null') in ('null', '""') then '[]' else ${old} end || ${json(each)})`
}

/**
 * Writes the fields of each `doc` into the record with its `_id`. If the caller has read these fields without a lock, a
 * colleague's change in between is lost.
 */
export async function merge(tx: Database, tbname: string, docs: Doc[]): Promise<void> {
  if (!docs.length) return
  const fields = Object.fromEntries(docs.map(({ _id, ...one }) => [_id, asContent(one)]))
  await runAndMeasure(
    tx,
    sql`update ${sourceOf(tx, tbname).table} set doc = doc || (${json(fields)} -> _id)
    where _id = any(${Object.keys(fields)}::text[])`,
  )
}

export async function remove(db: Database, tbname: string, filter: Filter, view?: View): Promise<number> {
  if (isEmptyFilter(filter)) throw new Refusal('删除条件为空', 400)
  const deletableRows = sql`${writableRows(db, tbname, filter, view)} and ${limitedFor(view, sql`true`)}`
  // deletions don't count towards the limit on what a user writes in a day
  return runAndCount(
    { ...db, countBytes: undefined },
    sql`delete from ${sourceOf(db, tbname).table} where ${deletableRows}`,
  )
}

/**
 * Makes a record the default of its owner: a user's main company, for example. `filter` has the record's `_id`, and the
 * owner. His other records get the `content`, such as `{ main_bit: 0 }`. Returns how many of these have changed.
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
    // two phones of the owner may choose a default at the same moment: the later one waits, and its choice counts
    await tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([tbname, owner])}::text, 0))`)
    // The form has already marked this record with '1'. If the other phone has removed the mark, it is set again.
    const flags = Object.fromEntries(Object.keys(cleared).map((field) => [field, '1']))
    const madeDefault = await runAndCount(
      tx,
      sql`update ${table} set doc = doc || case when doc @> ${json(cleared)} then ${json(flags)} else '{}' end
        where ${writableRows(tx, tbname, filter, view)}`,
    )
    if (!madeDefault) {
      // the record belongs to another owner: nothing changes
      const found = await tx.query(sql`select from ${table} where ${writableRows(tx, tbname, { _id }, view)}`)
      if (found.length) return 0
      throw new Refusal('没有找到记录', 404)
    }
    const others = all([
      writableRows(tx, tbname, { ...owner, _id: { $ne: _id } }, view),
      sql`not doc @> ${json(cleared)}`,
    ])
    const doc = valueWithinTimeLimit(sql`doc || ${json(cleared)}`)
    return countUnlessTooLong(await runAndMeasure(tx, sql`update ${table} set doc = ${doc} where ${others}`), view)
  })
}

function writableRows(db: Database, tbname: string, filter: Filter, view: View = { rows: {} }): Sql {
  const source = sourceOf(db, tbname)
  if (!view.rows) return sql`false`
  const conditions = [where(filter, { ...source, shows: showsIn(view) }), where(view.rows, source)]
  if (view.except) conditions.push(sql`(${where(view.except, source)}) is not true`)
  return all(conditions)
}

const runAndCount = async (db: Database, statement: Sql) => (await runAndMeasure(db, statement)).n

const BYTES_IN_INDEXES = 500

interface Changes {
  n: number
  /** Bytes of the longest changed record. */
  longest: number
}

async function runAndMeasure(db: Database, statement: Sql): Promise<Changes> {
  const [counted] = await db.query<Changes & { bytes: number }>(sql`
    with changed as (${statement} returning pg_column_size(doc) as bytes)
    select count(*) as n, coalesce(max(bytes), 0) as longest, coalesce(sum(bytes), 0) as bytes from changed`)
  db.countBytes?.(counted!.bytes + BYTES_IN_INDEXES * counted!.n)
  return counted!
}

/** Characters, each of up to 4 bytes. A record must fit into an answer, or the user could not find and delete it. */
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
