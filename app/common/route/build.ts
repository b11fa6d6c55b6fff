/** The route table: from a table's name to the directory that describes it, and from a page back to its table. */
import { isInMatrix } from '#model/rights.ts'
import type { Rights, TableData } from '#model/table.ts'

export interface RouteEntry {
  /** The directory, without slashes at its ends. */
  route: string
  /** The files of its pages. */
  pageName: string[]
  /** Absent in directories without a described table. */
  cnName?: string
  tbname?: string
  gid?: '1'
  permission?: Rights
  /** False where positions have no say in the table. */
  inMatrix?: boolean
}

const USUAL: Rights = { look: true, add: true, edit: true, del: false }

/**
 * `pageFiles` are paths under `app/`, with their endings. Menus, the rights matrix and "the first table of that
 * name" depend on the order: by character code.
 */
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
