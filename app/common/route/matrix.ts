/** The rows of the rights matrix: one for each table that a position may have rights in. */
import type { RightsEntry } from '#model/rights.ts'
import { NO_RIGHTS } from '#model/rights.ts'
import type { RouteEntry } from './build.ts'

export interface MatrixRow extends RightsEntry {
  cnName: string
  check: boolean
  /** Where its pages lie. A menu's row also opens the tiles of the workbench. */
  route: string
}

/** Without such a right nobody opens a tile, whatever he may do behind it. */
export const opensTiles = ({ tbname }: RightsEntry) => tbname === ''

/** `stored` is what the position holds so far; rows of one table share its entry, and change together. */
export function matrixRows(routes: RouteEntry[], stored: unknown, without: string[] = []): MatrixRow[] {
  const entries: RightsEntry[] = Array.isArray(stored) ? stored : []
  return routes.flatMap(({ route, cnName, tbname = '', inMatrix = true }) => {
    // lines have the rights of the table whose lines they are
    if (!cnName || !inMatrix || without.includes(cnName) || route.endsWith('/detail')) return []
    const permission = entries.find((entry) => entry.tbname === tbname)?.permission ?? { ...NO_RIGHTS }
    return [{ cnName, tbname, permission, check: permission.look, route }]
  })
}
