/** The list of directories with pages, and the table of each. App and server both make it at their start. */
import { ALL_COMPANIES } from '#model/request.ts'
import { isInMatrix } from '#model/rights.ts'
import type { Rights, TableData } from '#model/table.ts'

export interface RouteEntry {
  route: string
  pageName: string[]
  cnName?: string
  tbname?: string
  gid?: typeof ALL_COMPANIES
  permission?: Rights
  /** False if a boss can't tick rights for this table. */
  inMatrix?: boolean
}

const USUAL_RIGHTS: Rights = { look: true, add: true, edit: true, del: false }

/** `pageFiles` are paths under `app/`. Menus and lists of rights follow the alphabetical order of these paths. */
export function buildRoutes(pageFiles: string[], tableAt: (route: string) => TableData | undefined): RouteEntry[] {
  const entries = new Map<string, RouteEntry>()
  for (const file of [...pageFiles].sort()) {
    const cut = file.lastIndexOf('/')
    const route = file.slice(0, cut)
    const entry = entries.get(route) ?? { route, pageName: [], ...tableFields(tableAt(route)) }
    entry.pageName.push(file.slice(cut + 1))
    entries.set(route, entry)
  }
  return [...entries.values()]
}

const tableFields = (data?: TableData): Partial<RouteEntry> =>
  data?.tb_options
    ? {
        cnName: data.tb_options.tbname,
        tbname: data.tbname,
        gid: ALL_COMPANIES,
        permission: data.permission ?? { ...USUAL_RIGHTS },
        ...(!isInMatrix(data) && { inMatrix: false }),
      }
    : {}
