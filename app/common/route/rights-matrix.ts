/** The rows on which a manager ticks the rights of a position: one for each kind of record, and one for each menu. */
import type { RightsEntry } from '#model/rights.ts'
import { NO_RIGHTS } from '#model/rights.ts'
import type { RouteEntry } from './build.ts'

export interface MatrixRow extends RightsEntry {
  cnName: string
  readonly check: boolean
}

/** The entry without a table is the right to open tiles of the workbench: without it the other rights lead nowhere. */
export const opensTiles = ({ tbname }: RightsEntry) => tbname === ''

/** `stored` are the position's rights so far. Rows of one table change together. */
export function matrixRows(routes: RouteEntry[], stored: unknown, hiddenRows: string[] = []): MatrixRow[] {
  const entries: RightsEntry[] = Array.isArray(stored) ? stored : []
  const rights = new Map<string, RightsEntry['permission']>()
  return routes.flatMap(({ route, cnName, tbname = '', inMatrix = true }) => {
    // lines have the rights of their record's table
    if (!cnName || !inMatrix || hiddenRows.includes(cnName) || route.endsWith('/detail')) return []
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

export function noteOn(row: RightsEntry, rows: RightsEntry[]): string {
  const others = rows.flatMap(({ tbname, cnName }) =>
    tbname === row.tbname && cnName !== row.cnName ? `“${cnName}”` : [],
  )
  const shared = others.length ? `与${others.join('')}是同一项，一起勾选` : ''
  return [shared, opensTiles(row) && '只用来打开工作台的模块，须勾选“编辑”'].filter(Boolean).join('；')
}
