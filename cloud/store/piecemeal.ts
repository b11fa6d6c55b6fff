import type { Filter } from '#model/request.ts'
import type { Source } from './collections.ts'
import { isOnIndex, where } from './filter.ts'
import { TooSlow } from './time-limit.ts'
import { all, sql } from './sql.ts'
import type { Database, Sql } from './types.ts'

const MS_FOR_A_PIECE = 60
/** Milliseconds for all pieces: no user waits longer. */
const LONGEST = 20_000

/** Whether a query may have been too slow because of its filter: that has a condition without an index. */
export const isSlowFilter = (filter: Filter, source: Source) =>
  Object.entries(filter).some(([field, one]) => !isOnIndex(field, one, source))

/** Tries a slow filter on a few records at a time, so that other users get in between. Resolves a condition by id. */
export async function piecemeal(db: Database, source: Source & { rows: Sql }, filter: Filter): Promise<Sql> {
  const quick = Object.fromEntries(Object.entries(filter).filter(([field, one]) => isOnIndex(field, one, source)))
  // all ids in one row: tens of thousands of rows would take longer to arrive than to be found
  const ids = async (condition: Sql) => {
    const found = sql`select json_agg(_id) as ids from ${source.table} where ${condition}`
    const [{ ids }] = await db.query<{ ids: string[] | null }>(found)
    return ids ?? []
  }
  const [asked, among] = [where(filter, source), await ids(all([where(quick, source), source.rows]))]
  const found: string[] = []
  const begin = performance.now()
  for (let at = 0, size = 100; at < among.length;) {
    const start = performance.now()
    const piece = among.slice(at, at + size)
    const kept = await ids(sql`_id = any(${piece}::text[]) and ${asked}`).catch((error) => {
      if (!(error instanceof TooSlow) || size === 1) throw error
    })
    if (performance.now() - begin > LONGEST) throw new TooSlow()
    if (kept) {
      found.push(...kept)
      at += size
    }
    const took = performance.now() - start
    size = Math.ceil(size * Math.min(4, MS_FOR_A_PIECE / took))
    // other users' requests take several queries, and must not wait for a piece before each of them
    await new Promise((resolve) => setTimeout(resolve, took / 2))
  }
  return sql`_id = any(${found}::text[])`
}
