/** The entries of a menu page: one for each subdirectory, and further ones for the subdirectory's pages. */
import type { MenuEntry } from '#model/table.ts'
import type { RouteEntry } from '#app/common/route/build.ts'
import { tableAt } from '#app/tables.ts'

/** Further entries for a directory that has these pages. `ListNoEnd` sums open debts, `ListWait` has unpaid work. */
const furtherEntries: [page: string, name: (table: string) => string, address: string, src: string][] = [
  ['Edit', (table) => `添加${table}`, 'Edit?id=', 'static/menu/add.png'],
  ['Edit', (table) => `${table}列表`, 'List?id=', 'static/menu/list.png'],
  ['ListNoEnd', (table) => `未${table}汇总`, 'ListNoEnd?NoEndId=', 'static/menu/await.png'],
  ['ListWait', (table) => `未结${table}`, 'ListWait?waitId=', 'static/menu/await.png'],
]

export interface MenuItem extends MenuEntry {
  show?: boolean
}

/** `directory` has a slash at both ends. */
export function menuOf(directory: string, routes: RouteEntry[], describedAt = tableAt): MenuItem[] {
  const menu = directory.slice(1)
  const entryDepth = menu.split('/').length
  return routes.flatMap(({ route, pageName }) => {
    const table = describedAt(route)?.tb_options?.tbname
    if (!table || !route.startsWith(menu) || route.split('/').length !== entryDepth) return []
    const has = (page: string) => pageName.some((file) => file.replace(/\.\w+$/, '') === page)
    const isMenu = has('menu')
    const detail = furtherEntries
      .filter(([page]) => has(page) && (!isMenu || page === 'Edit'))
      .map(([, name, address, src]) => ({ cnName: name(table), url: `/${route}/${address}`, src }))
    return [
      {
        cnName: table,
        url: `/${route}/${isMenu ? 'menu' : 'List'}?id=`,
        src: isMenu ? 'static/menu.png' : 'static/wode/jianli.png',
        ...(detail.length ? { detail } : {}),
      },
    ]
  })
}
