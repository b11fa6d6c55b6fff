import type { Datar, Doc, Filter, Lookup, Projection, ZsgcData } from '#model/request.ts'
import { docsOf, refuseHuge, type Lengths } from './bounds.ts'
import { sourceOf, timeIn, type Source } from './collections.ts'
import { where } from './filter.ts'
import { groups, isGrouped } from './group.ts'
import { join } from './join.ts'
import { referencedIn } from './referenced.ts'
import { onlyFields, valueInSql, partsOf, textInSql } from './path.ts'
import { mapWithPauses } from './pauses.ts'
import { TooSlow, valueWithinTimeLimit } from './time-limit.ts'
import { isSlowFilter, piecemeal } from './piecemeal.ts'
import { projector } from './project.ts'
import { hides, throughView, withShownFields } from './view.ts'
import { all, sql } from './sql.ts'
import { Refusal, type Database, type Sql, type View, type ViewOf } from './types.ts'

/** Carries out a reading operation: see `model/request.ts`. The answer holds only what the user may see. */
export async function read(db: Database, datar: Datar, viewOf: ViewOf): Promise<ZsgcData> {
  const answer = Object.hasOwn(actions, datar.M_action) ? actions[datar.M_action] : undefined
  if (!answer) throw new Refusal(`未知的操作 ${String(datar.M_action).slice(0, 60)}`, 400)
  const wholeTable = sourceOf(db, datar.tbname)
  const view = withoutNeedlessHiding(await viewOf(datar.tbname), datar)
  const source = { ...throughView(wholeTable, view), tableNamed: await referencedIn(db, datar.matchObj ?? {}, viewOf) }
  // the filter is checked also for a user who may see no records: he, too, is told when his request is faulty
  const matchesFilter = where(datar.matchObj ?? {}, source)
  const condition = view.rows ? all([matchesFilter, source.rows]) : sql`false`
  const request = { db, datar, source, condition, viewOf }
  return answer(request).catch(async (error) => {
    if (!(error instanceof TooSlow) || !isSlowFilter(datar.matchObj ?? {}, source)) throw error
    const found = await piecemeal(db, source, datar.matchObj ?? {}).catch((next) => {
      // inside a transaction PostgreSQL refuses all queries after a failed one: the user is told of the first failure
      throw next.code === '25P02' ? error : next
    })
    return answer({ ...request, condition: found })
  })
}

/** A list shows the sums of these fields beside its count. */
const SUMMED = ['dueAmount', 'amount', 'quantity']

/** Hiding fields takes time on each record. So a count hides only the fields in its filter and in its sums. */
function withoutNeedlessHiding(view: View, datar: Datar): View {
  if (datar.M_action !== 'ChaXunCount' || isGrouped(datar) || !view.hiddenFields) return view
  const namedFields = fieldsIn(datar.matchObj)
  // `allExcept` lists the fields that the user sees. If `quantity` is missing there, its sum is 0.
  const hiddenSums = SUMMED.filter((field) =>
    view.hiddenFields!.some((hidden) => hidden.allExcept && hides(hidden, field)),
  )
  return {
    ...view,
    shows: (field) => !hiddenSums.includes(field) && (view.shows?.(field) ?? true),
    hiddenFields: view.hiddenFields.filter((hidden) =>
      [...namedFields, ...SUMMED].some((field) => hides(hidden, field) && !hiddenSums.includes(field)),
    ),
  }
}

const fieldsIn = (filter: unknown): string[] =>
  typeof filter === 'object' && filter !== null
    ? Object.entries(filter).flatMap(([path, condition]) => [
        ...(path.startsWith('$') || Array.isArray(filter) ? [] : [path.split('.')[0]!]),
        ...fieldsIn(condition),
      ])
    : []

interface ReadRequest {
  db: Database
  datar: Datar
  source: Source
  condition: Sql
  viewOf: ViewOf
}

const actions: Partial<Record<string, (request: ReadRequest) => Promise<ZsgcData>>> = {
  ChaXun: (request) => records(request, 500),
  ChaXunSum: (request) => records(request),
  ChaXunCount: totals,
  ChaXunFL: grouped,
  ChaXunFLSUM: grouped,
  Max: greatest,
}

const rowsOf = (data: Doc[]): ZsgcData => ({ data, affectedDocs: data.length })

async function records({ db, datar, source, condition, viewOf }: ReadRequest, pageSize?: number) {
  const steps = stepsOf(datar)
  const [{ lookup, project }] = steps
  const needs =
    steps.length === 1 && !lookup ? project.needs?.filter((field) => !source.shows || source.shows(field)) : undefined
  const found = await docsOf(
    db,
    sql`select ${needs ? onlyFields(needs) : sql`doc`} as doc from ${source.table} where ${condition}
    ${ordered(datar.sortText, source)} ${paged(datar, pageSize)}`,
  )
  let docs = found.map((doc) => withShownFields(doc, source.shows))
  let mayGrow = false
  const lengths: Lengths = new Map()
  for (const { lookup, project } of steps) {
    if (lookup) docs = await join(db, docs, { ...lookup, needs: project.needsIn?.(lookup.as) }, viewOf)
    mayGrow ||= Boolean(lookup || project.copies)
    if (mayGrow) refuseHuge(docs, project.copies ?? 1, lengths)
    docs = await mapWithPauses(docs, project)
  }
  if (mayGrow) refuseHuge(docs, undefined, lengths)
  return rowsOf(docs)
}

function stepsOf({ lookupObj, lookArr, proArr, projectObj }: Datar) {
  const chain = (lookArr ?? []).map((lookup, i) => ({ lookup, projection: proArr?.[i] }))
  if (chain.length > 10) throw new Refusal('关联过多', 400)
  const single = lookupObj && 'from' in lookupObj ? (lookupObj as Lookup) : undefined
  const steps: { lookup?: Lookup; projection?: Projection }[] =
    chain.length && !single && !projectObj ? chain : [...chain, { lookup: single, projection: projectObj }]
  return steps.map(({ lookup, projection }) => ({ lookup, project: projector(projection) }))
}

async function grouped({ db, datar, source, condition }: ReadRequest) {
  const rows = groups(datar, source, condition)
  return rowsOf(await docsOf(db, sql`select doc from (${rows}) as one ${ordered(datar.sortText)} ${paged(datar, 500)}`))
}

/**
 * Counts and adds up all matching records, or one page of them.
 * In a request for groups, each group counts as one record.
 */
async function totals({ db, datar, source, condition }: ReadRequest) {
  const isAboutGroups = isGrouped(datar)
  // `offset 0` makes the database read each text once, and not again wherever the query names it
  const page = datar.pageSize || datar.page ? sql`${ordered()} ${paged(datar, 500)}` : sql`offset 0`
  // if each record is a group of its own, only the records of the page are read
  const isEachAlone = datar.pushObj?._id === '$_id' && !datar.groupColName
  const rows = isAboutGroups
    ? groups(datar, source, condition, isEachAlone ? page : undefined)
    : sql`select doc, register_date, _id from ${source.table} where ${condition}`
  const shows = isAboutGroups ? undefined : source.shows
  const text = (field: string) => textInSql(field, shows)
  const number = (field: string) => sql`num(${valueInSql([field], shows)})`
  const [sums] = await db.query<ZsgcData>(sql`
    select count(*) as total,
      coalesce(sum(${numberFrom(sql`worth`, sql`coalesce(${number('dueAmount')}, ${number('amount')})`)}), 0) as summation,
      coalesce(sum(${numberFrom(sql`quantity`, number('quantity'))}), 0) as sumquantity
    from (
      select doc, coalesce(nullif(${text('dueAmount')}, ''), ${text('amount')}) as worth, ${text('quantity')} as quantity
      from (${rows}) as one ${isEachAlone ? sql`offset 0` : page}
    ) as counted`)
  return sums
}

/** Most numbers are plain digits: for them a cast is enough, which is faster than `num`. */
const numberFrom = (text: Sql, number: Sql) => sql`
  case when octet_length(${text}) <= 50 and ${text} ~ '^[0-9]+[.]?[0-9]*$' then ${text}::numeric
    when ${text} <> '' then ${number} end`

/** The record with the greatest value in a field. A longer document number is greater: AB10000 follows AB9999. */
async function greatest({ db, datar, source, condition }: ReadRequest) {
  const field = Object.keys(datar.projectObj ?? {}).find((one) => one !== 'register_date' && one !== '_id')
  const value = valueWithinTimeLimit(valueInSql(partsOf(field ?? 'register_date'), source.shows))
  const found = await docsOf(
    db,
    sql`select doc from ${source.table} where ${condition}
    order by numbered(${value}) collate "C" desc nulls last, num(${value}) desc nulls last, ${newestFirst}
    ${paged(datar, 1)}`,
  )
  return rowsOf(found.map((doc) => projector(datar.projectObj)(withShownFields(doc, source.shows))))
}

const newestFirst = sql`register_date desc nulls last, _id desc`

/** Sorts the largest first, numbers before other texts. Without a field the newest records come first. */
function ordered(field?: string, { shows, times = [] }: Partial<Source> = {}): Sql {
  if (!field || field === 'register_date') return sql`order by ${newestFirst}`
  if (times.includes(field) && (!shows || shows(field)))
    return sql`order by ${timeIn(field)} desc nulls last, ${newestFirst}`
  const value = valueWithinTimeLimit(valueInSql(partsOf(field), shows))
  return sql`
    order by num(${value}) desc nulls last, nullif(${value} #>> '{}', '') collate "C" desc nulls last, ${newestFirst}`
}

function paged({ page, pageSize }: Page, usual?: number): Sql {
  const size = wholeNumber(pageSize) ?? usual
  return size ? sql`limit ${size}::bigint offset ${((wholeNumber(page) ?? 1) - 1) * size}::bigint` : sql``
}

const wholeNumber = (value: unknown) => {
  const number = Math.floor(Number(value))
  return number >= 1 && number <= 1e9 ? number : undefined
}

export interface Page {
  sortText?: string
  page?: number
  pageSize?: number
}

interface Wanted extends Page {
  /** The fields that the caller needs: a whole record may have millions of characters. */
  fields?: string[]
}

/** Finds records for the server's own use, so no rights apply. Fails if the result is too long to send to a phone. */
export async function find(db: Database, tbname: string, filter: Filter, wanted: Wanted = {}): Promise<Doc[]> {
  const source = sourceOf(db, tbname)
  const doc = wanted.fields ? onlyFields(wanted.fields) : sql`doc`
  const records = sql`
    select ${doc} as doc from ${source.table} where ${where(filter, source)} ${ordered(wanted.sortText)} ${paged(wanted)}`
  return wanted.pageSize === 1 ? single(db, records) : docsOf(db, records)
}

/** A single record is never too long for an answer: the database need not measure it. */
const single = async (db: Database, record: Sql) => (await db.query<{ doc: Doc }>(record)).map(({ doc }) => doc)

export async function findOne(db: Database, tbname: string, filter: Filter): Promise<Doc | undefined> {
  return (await find(db, tbname, filter, { pageSize: 1 }))[0]
}

export async function count(db: Database, tbname: string, filter: Filter): Promise<number> {
  const source = sourceOf(db, tbname)
  const [{ total }] = await db.query<{ total: number }>(sql`
    select count(*) as total from ${source.table} where ${where(filter, source)}`)
  return total
}

/** Locks the records until the transaction ends, and returns them in the order of their ids. */
export async function lockRows(tx: Database, tbname: string, wanted: string[] | Filter): Promise<Doc[]> {
  const source = sourceOf(tx, tbname)
  const condition = Array.isArray(wanted) ? sql`_id = any(${wanted}::text[])` : where(wanted, source)
  const records = sql`select doc from ${source.table} where ${condition} order by _id for update`
  return wanted.length === 1 ? single(tx, records) : docsOf(tx, records)
}

/** Returns only those values that a matching record has in this field, which must have an index. */
export async function valuesInUse(
  db: Database,
  tbname: string,
  field: string,
  values: string[],
  filter: Filter = {},
): Promise<string[]> {
  const source = sourceOf(db, tbname)
  const key = source.keys.get(field)
  if (!key) throw new Error(`${tbname} has no index on ${field}`)
  const found = await db.query<{ value: string }>(sql`
    select value from unnest(${values}::text[]) as wanted(value)
    where exists (select from ${source.table} where ${key} = value and ${where(filter, source)})`)
  return found.map(({ value }) => value)
}
