import type { Filter } from '#model/request.ts'
import { sourceOf } from './collections.ts'
import { where } from './filter.ts'
import { valueInSql } from './path.ts'
import { sql } from './sql.ts'
import type { Database } from './types.ts'

/** The greatest document number in a field. The SQL function `numbered` sorts by length first: A10 follows A9. */
export async function greatestNumber(db: Database, tbname: string, field: string, filter: Filter) {
  const source = sourceOf(db, tbname)
  const value = valueInSql([field], undefined)
  const [found] = await db.query<{ number: string | null }>(sql`
    select ${value} #>> '{}' as number from ${source.table} where ${where(filter, source)}
    order by numbered(${value}) collate "C" desc nulls last limit 1`)
  return found?.number
}
