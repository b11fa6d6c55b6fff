import type { Doc } from '#model/request.ts'
import type { Source } from './collections.ts'
import { where } from './filter.ts'
import { joined, name, sql } from './sql.ts'
import type { Sql, HiddenFields, View } from './types.ts'

export const showsIn = ({ shows }: View): View['shows'] => shows && ((field) => field === '_id' || shows(field))

/** Takes the `hiddenFields` out of a table. Each query has to add the condition `rows`, or it finds others' records. */
export function throughView(source: Source, view: View): Source & { rows: Sql } {
  const shows = showsIn(view)
  const rows = view.rows ? where(view.rows, source) : sql`false`
  if (!view.hiddenFields?.length) return { ...source, shows, rows }
  const isHidden = (field: string) => view.hiddenFields!.some((hidden) => hides(hidden, field))
  const visibleDoc = view.hiddenFields.reduce(
    (doc, hidden) =>
      sql`case when ${hidden.shownOn ? where(hidden.shownOn, source) : sql`false`} then ${doc} else ${withoutHidden(hidden, doc)} end`,
    sql`doc`,
  )
  // the index of a hidden field would tell its value
  const keys = [...source.keys].filter(([field]) => !isHidden(field))
  const parts = [...source.parts]
  const columns = [
    sql`${isHidden('_id') ? sql`ref(${visibleDoc} -> '_id')` : sql`_id`} as _id`,
    sql`register_date`,
    ...keys.map(([field, value]) => sql`${value} as ${name(field)}`),
    ...parts.map(([field, pieces]) => sql`${pieces} as ${piecesOf(field)}`),
    sql`${visibleDoc} as doc`,
  ]
  return {
    ...source,
    table: sql`(select ${joined(columns, ', ')} from ${source.table} where ${rows}) as visible`,
    keys: new Map(keys.map(([field]) => [field, name(field)])),
    parts: new Map(parts.map(([field]) => [field, piecesOf(field)])),
    shows,
    rows: sql`true`,
  }
}

/**
 * This column has pieces of a field's text, even where the text is hidden from the user. Hidden text stays secret: a
 * search uses the column to find likely records quickly, and then compares only the text that the user sees.
 */
const piecesOf = (field: string) => name(`pieces of ${field}`)

export const hides = ({ fields = [], allExcept }: HiddenFields, field: string) =>
  allExcept ? !allExcept.includes(field) : fields.includes(field)

function withoutHidden({ fields = [], allExcept, leavesPart }: HiddenFields, doc: Sql): Sql {
  if (leavesPart) return fields.reduce(masked, doc)
  if (!allExcept) return sql`${doc} - ${fields}::text[]`
  return sql`
    (select coalesce(jsonb_object_agg(key, value), '{}') from jsonb_each(${doc}) where key = any(${allExcept}::text[]))`
}

const masked = (doc: Sql, field: string) => sql`
  jsonb_set_lax(${doc}, array[${field}::text],
    to_jsonb(regexp_replace(doc ->> ${field}::text, '(\\d{3})\\d{4,}(\\d{4})', '\\1****\\2')), false, 'return_target')`

export const withShownFields = (doc: Doc, shows: View['shows']): Doc =>
  shows ? Object.fromEntries(Object.entries(doc).filter(([field]) => shows(field))) : doc
