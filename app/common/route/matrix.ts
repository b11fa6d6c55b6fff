/** The rows of the rights matrix: one for each table that a position may have rights in. */
import type { RightsEntry } from '#model/rights.ts'
import { NO_RIGHTS } from '#model/rights.ts'
import type { RouteEntry } from './build.ts'

/** Personal and common tables, whose rights no position decides. */
const withoutRights = ['用户', '集团', '测试', '消息', '流程', '更新', '版本', '朋友', '颜色']

export interface MatrixRow extends RightsEntry {
  cnName: string
  check: boolean
}

/** `stored` is what the position holds so far; rows of one table share its entry, and change together. */
export function matrixRows(routes: RouteEntry[], stored: unknown, without: string[] = []): MatrixRow[] {
  const left = [...withoutRights, ...without]
  const entries: RightsEntry[] = Array.isArray(stored) ? stored : []
  return routes.flatMap(({ cnName, tbname = '' }) => {
    // lines have the rights of the table whose lines they are
    if (!cnName || left.includes(cnName) || cnName.includes('明细')) return []
    const permission = entries.find((entry) => entry.tbname === tbname)?.permission ?? { ...NO_RIGHTS }
    return [{ cnName, tbname, permission, check: permission.look }]
  })
}
