/** The rows of the rights matrix: one for each table that a position may have rights in. */
import type { RightsEntry } from '#model/rights.ts'
import { NO_RIGHTS } from '#model/rights.ts'
import type { RouteEntry } from './build.ts'

export interface MatrixRow extends RightsEntry {
  cnName: string
  readonly check: boolean
}

/** Without such a right nobody opens a tile, whatever he may do behind it. */
export const opensTiles = ({ tbname }: RightsEntry) => tbname === ''

/** `stored` is what the position holds so far; rows of one table share its rights, and change together. */
export function matrixRows(routes: RouteEntry[], stored: unknown, without: string[] = []): MatrixRow[] {
  const entries: RightsEntry[] = Array.isArray(stored) ? stored : []
  const rights = new Map<string, RightsEntry['permission']>()
  return routes.flatMap(({ route, cnName, tbname = '', inMatrix = true }) => {
    // lines have the rights of the table whose lines they are
    if (!cnName || !inMatrix || without.includes(cnName) || route.endsWith('/detail')) return []
    const permission = rights.get(tbname) ?? {
      ...(entries.find((entry) => entry.tbname === tbname)?.permission ?? NO_RIGHTS),
    }
    rights.set(tbname, permission)
    const row: MatrixRow = {
      cnName,
      tbname,
      permission,
      get check() {
        return this.permission.look
      },
    }
    return [row]
  })
}

/** What the owner reads of a row, so that no tick surprises him on another one. */
export function noteOn(row: RightsEntry, rows: RightsEntry[]): string {
  const others = rows.flatMap(({ tbname, cnName }) =>
    tbname === row.tbname && cnName !== row.cnName ? `“${cnName}”` : [],
  )
  const shared = others.length ? `与${others.join('')}是同一项，一起勾选` : ''
  return [shared, opensTiles(row) && '只用来打开工作台的模块，须勾选“编辑”'].filter(Boolean).join('；')
}
