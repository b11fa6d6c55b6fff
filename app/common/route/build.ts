/** The route table: which directory describes which table, and which pages it has. */
import { isInMatrix } from '#model/rights.ts'
import type { Rights, TableData } from '#model/table.ts'

export interface RouteEntry {
  route: string
  pageName: string[]
  cnName?: string
  tbname?: string
  gid?: '1'
  permission?: Rights
  /** False where positions do not decide about the table. */
  inMatrix?: boolean
}

const USUAL: Rights = { look: true, add: true, edit: true, del: false }

/** `pageFiles` are paths under `app/`. They are sorted, since menus and the rights matrix keep the table's order. */
export function buildRoutes(pageFiles: string[], tableAt: (route: string) => TableData | undefined): RouteEntry[] {
  const entries = new Map<string, RouteEntry>()
  for (const file of [...pageFiles].sort()) {
    const cut = file.lastIndexOf('/')
    const route = file.slice(0, cut)
    const entry = entries.get(route) ?? { route, pageName: [], ...described(tableAt(route)) }
    entry.pageName.push(file.slice(cut + 1))
    entries.set(route, entry)
  }
  return [...entries.values()]
}

const described = (data?: TableData): Partial<RouteEntry> =>
  data?.tb_options
    ? {
        cnName: data.tb_options.tbname,
        tbname: data.tbname,
        gid: '1',
        permission: data.permission ?? { ...USUAL },
        ...(!isInMatrix(data) && { inMatrix: false }),
      }
    : {}
