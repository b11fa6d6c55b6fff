import type { Filter } from '#model/request.ts'
import type { Source } from './collections.ts'
import { isOnIndex, where } from './filter.ts'
import { TooSlow } from './time-limit.ts'
import { all, sql } from './sql.ts'
import type { Database, Sql } from './types.ts'

const MS_FOR_A_PIECE = 60
/** Milliseconds for all pieces: after that the search is refused. */
const LONGEST = 20_000

/** Whether a filter has a condition without an index, which may have made its query too slow. */
export const isSlowFilter = (filter: Filter, source: Source) =>
  Object.entries(filter).some(([field, one]) => !isOnIndex(field, one, source))

/** Tries a slow filter on the records that the user may see, a few at a time. Returns the found ids as a condition. */
export async function piecemeal(db: Database, source: Source & { rows: Sql }, filter: Filter): Promise<Sql> {
  const quick = Object.fromEntries(Object.entries(filter).filter(([field, one]) => isOnIndex(field, one, source)))
  // all ids in one row: tens of thousands of rows would take longer to arrive than to be found
  const idsOf = async (condition: Sql) => {
    const found = sql`select json_agg(_id) as ids from ${source.table} where ${condition}`
    const [{ ids }] = await db.query<{ ids: string[] | null }>(found)
    return ids ?? []
  }
  const [matchesFilter, possibleIds] = [where(filter, source), await idsOf(all([where(quick, source), source.rows]))]
  const foundIds: string[] = []
  const begin = performance.now()
  for (let at = 0, size = 100; at < possibleIds.length;) {
    const start = performance.now()
    const piece = possibleIds.slice(at, at + size)
    const matchingIds = await idsOf(sql`_id = any(${piece}::text[]) and ${matchesFilter}`).catch((error) => {
      if (!(error instanceof TooSlow) || size === 1) throw error
    })
    if (performance.now() - begin > LONGEST) throw new TooSlow()
    if (matchingIds) {
      foundIds.push(...matchingIds)
      at += size
    }
    const took = performance.now() - start
    size = Math.ceil(size * Math.min(4, MS_FOR_A_PIECE / took))
    // In this pause another user's request can run several queries, one after the other. Without the pause each of them
    // would have to wait until one more piece is searched.
    await new Promise((resolve) => setTimeout(resolve, took / 2))
  }
  return sql`_id = any(${foundIds}::text[])`
}
