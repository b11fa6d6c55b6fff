import type { Doc, Lookup } from '#model/request.ts'
import { docsOf, tooMuch } from './bounds.ts'
import { sourceOf } from './collections.ts'
import { where } from './filter.ts'
import { onlyFields, partsOf, valueAt } from './path.ts'
import { all, sql } from './sql.ts'
import { throughView, withShownFields } from './view.ts'
import type { Database, ViewOf } from './types.ts'

/** Joined records in an answer. A record that belongs to several others counts several times. */
const MOST_JOINED = 1_000_000
/** Ids and other values by which joined records are looked up. Millions would take seconds. */
const MOST_KEYS = 200_000

interface JoinedTable extends Lookup {
  /** The fields to load of the joined records. Without this list they are loaded whole. */
  needs?: string[]
}

/** Adds to each record a list of records from another table: to a delivery its lines, for example. */
export async function join(db: Database, docs: Doc[], lookup: JoinedTable, viewOf: ViewOf): Promise<Doc[]> {
  const { localField, foreignField, as } = lookup
  const [local, foreign, [field]] = [partsOf(localField), partsOf(foreignField), partsOf(as)]
  const keys = keysOf(docs, local)
  const wantedValues = [...new Set(keys.flatMap((one) => [...one]))]
  const foundRecords = wantedValues.length ? await matching(db, lookup, wantedValues, viewOf) : []

  const byValue = new Map<unknown, number[]>()
  keysOf(foundRecords, foreign).forEach((values, place) => {
    for (const value of values) {
      const places = byValue.get(value)
      if (places) places.push(place)
      else byValue.set(value, [place])
    }
  })
  let joined = 0
  return docs.map((doc, row) => {
    const places = [...keys[row]!].flatMap((value) => byValue.get(value) ?? [])
    joined += places.length
    if (joined > MOST_JOINED) throw tooMuch()
    return { ...doc, [field]: [...new Set(places)].sort((a, b) => a - b).map((place) => foundRecords[place]) }
  })
}

async function matching(db: Database, { from, foreignField, needs }: JoinedTable, wanted: unknown[], viewOf: ViewOf) {
  const wholeTable = sourceOf(db, from)
  const view = await viewOf(from)
  if (!view.rows) return []
  const source = throughView(wholeTable, view)
  const conditions = [where({ [foreignField]: { $in: wanted } }, source), source.rows]
  const doc = needs ? onlyFields([partsOf(foreignField)[0]!, ...needs]) : sql`doc`
  const found = await docsOf(
    db,
    sql`select ${doc} as doc from ${source.table} where ${all(conditions)} order by register_date nulls first, _id`,
  )
  return found.map((doc) => withShownFields(doc, source.shows))
}

function keysOf(docs: Doc[], path: string[]): Set<unknown>[] {
  let count = 0
  return docs.map((doc) => {
    const values = [valueAt(doc, path)].flat(10)
    count += values.length
    if (count > MOST_KEYS) throw tooMuch()
    return new Set(values.filter((value) => (typeof value === 'string' && value !== '') || typeof value === 'number'))
  })
}
