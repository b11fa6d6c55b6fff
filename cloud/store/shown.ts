import type { Doc } from '#model/request.ts'
import type { Source } from './collections.ts'
import { where } from './filter.ts'
import { sql } from './sql.ts'
import type { Sql, View } from './types.ts'

/** Which fields a view shows; by its id a record can always be found. */
export const showsIn = ({ shows }: View): View['shows'] => shows && ((field) => field === '_id' || shows(field))

/** A collection as its reader sees it, with the condition on its rows. */
export function throughView(known: Source, view: View): Source & { rows: Sql } {
  const shows = showsIn(view)
  const rows = view.rows ? where(view.rows, known) : sql`false`
  if (!view.veils) return { ...known, shows, rows }
  const { fields } = view.veils
  const veiled = sql`case when ${where(view.veils.rows, known)} then doc - ${fields}::text[] else doc end`
  const _id = fields.includes('_id') ? sql`ref(${veiled} -> '_id')` : sql`_id`
  // the columns that have an index would tell what is hidden: they serve to find the rows, and stay behind
  const table = sql`(select ${_id} as _id, register_date, ${veiled} as doc from ${known.table} where ${rows}) as veiled`
  return { ...known, table, keys: new Map(), parts: [], shows, rows: sql`true` }
}

/** A record without the fields that its reader may not see. */
export const shown = (doc: Doc, shows: View['shows']): Doc =>
  shows ? Object.fromEntries(Object.entries(doc).filter(([field]) => shows(field))) : doc
