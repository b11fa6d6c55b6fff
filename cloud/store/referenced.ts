import type { Filter } from '#model/request.ts'
import { sourceOf, type Source } from './collections.ts'
import { throughView } from './view.ts'
import type { Database, ViewOf } from './types.ts'

/**
 * Finds the tables that a filter refers to. This function leaves out the rows and fields that the user may not see.
 * Otherwise he could guess their values by searching.
 */
export async function referencedIn(db: Database, filter: Filter, viewOf: ViewOf): Promise<Source['tableNamed']> {
  const tables = new Map<string, ReturnType<Source['tableNamed']>>()
  const tableNamed: Source['tableNamed'] = (tbname) => tables.get(tbname)!
  for (const tbname of new Set(namesIn(filter))) {
    tables.set(tbname, { ...throughView(sourceOf(db, tbname), await viewOf(tbname)), tableNamed })
  }
  return tableNamed
}

const namesIn = (filter: unknown): string[] =>
  typeof filter === 'object' && filter !== null
    ? Object.entries(filter).flatMap(([key, value]) => [
        ...(key === '$refersTo' && typeof value?.tbname === 'string' ? [value.tbname] : []),
        ...namesIn(value),
      ])
    : []
