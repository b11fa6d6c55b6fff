import type { Doc } from '#model/request.ts'
import type { Source } from './collections.ts'
import { combined, sql } from './sql.ts'
import { Refusal, type Sql } from './types.ts'

/** The parts of a path such as `city.county.countyCode`. Spaces are kept: the field name `networkIp ` ends in one. */
export function partsOf(path: unknown): string[] {
  const parts = typeof path === 'string' && path.length <= 200 ? path.split('.') : ['']
  if (
    parts.length > 10 ||
    parts.some((part) => part === '' || part.startsWith('$') || /[\0\p{Surrogate}]/u.test(part))
  ) {
    throw new Refusal(`字段名有误: ${String(path).slice(0, 60)}`, 400)
  }
  return parts
}

/** Returns the value of a field in a record. If the path leads through a list, returns the values of all elements. */
export function valueAt(value: unknown, [first, ...rest]: readonly string[]): unknown {
  if (first === undefined) return value
  if (Array.isArray(value)) return value.map((one) => valueAt(one, [first, ...rest])).filter((one) => one !== undefined)
  if (value === null || typeof value !== 'object' || !Object.hasOwn(value, first)) return undefined
  return valueAt((value as Doc)[first], rest)
}

/** SQL for the value of a field in a row's document. If the user may not see the field, the value is null. */
export function valueInSql(path: readonly string[], shows: Source['shows']): Sql {
  if (shows && !shows(path[0])) return sql`null::jsonb`
  return path.length === 1 ? sql`(doc -> ${path[0]}::text)` : sql`at(doc, ${path}::text[])`
}

export const textInSql = (field: string, shows: Source['shows']): Sql =>
  shows && !shows(field) ? sql`null::text` : sql`doc ->> ${field}::text`

/** The database sends only these fields of each record. If there are many, it is quicker to send the whole record. */
export function onlyFields(fields: string[]): Sql {
  if (fields.length === 0 || fields.length > 8) return sql`doc`
  return combined(
    fields.map(
      (field) => sql`
      case when doc ? ${field}::text then jsonb_build_object(${field}::text, doc -> ${field}::text) else '{}' end`,
    ),
    '||',
  )
}
