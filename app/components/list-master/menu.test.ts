/*
 * Checks `menuOf` in two ways. Made-up routes pin down which directories become entries and which
 * pages add further ones. Then the real page files, run through `buildRoutes`, show that the
 * addresses lead to existing pages.
 */
import { expect, test } from 'vitest'
import pageFiles from 'virtual:page-files'
import { buildRoutes } from '#app/common/route/build.ts'
import workbench from '#app/pages/tabbar/tabbar-3/data.ts'
import { tableAt } from '#app/tables.ts'
import { menuOf } from './menu.ts'

/**
 * Only routes ending in `in` or `stock` get a name here; for others `tbname` is undefined, and
 * `menuOf` drops them, as it does `nameless`.
 */
const madeUpTable = (route: string) =>
  ({ tb_options: { tbname: { in: '收款', stock: '仓库' }[route.split('/').at(-1)!] } }) as any
const entry = (route: string, ...pages: string[]) => ({ route, pageName: ['data.ts', ...pages] })

test('a menu lists the directories right below its own, with what their pages offer', () => {
  // `pages/money/` splits into three parts, the last one empty, so `pages/money/in` fits and
  // `pages/money/in/detail` is too deep. The closing slash keeps `moneyless` out.
  const routes = [
    entry('pages/money', 'menu.ts'),
    entry('pages/money/in', 'Edit.ts', 'List.ts', 'ListNoEnd.vue'),
    entry('pages/money/in/detail', 'List.ts'),
    entry('pages/money/nameless', 'List.ts'),
    entry('pages/money/stock', 'List.ts', 'ListWait.ts', 'menu.ts'),
    entry('pages/moneyless/in', 'List.ts'),
  ]
  const menu = menuOf('/pages/money/', routes, madeUpTable)
  expect(menu.map(({ cnName, url }) => [cnName, url])).toEqual([
    ['收款', '/pages/money/in/List?id='],
    ['仓库', '/pages/money/stock/menu?id='],
  ])
  // `stock` has a menu page, which suppresses its `ListWait` entry, and without `Edit` no `detail`
  // remains.
  expect(menu.map(({ detail }) => detail?.map((one) => [one.cnName, one.url]))).toEqual([
    [
      ['添加收款', '/pages/money/in/Edit?id='],
      ['收款列表', '/pages/money/in/List?id='],
      ['未收款汇总', '/pages/money/in/ListNoEnd?NoEndId='],
    ],
    undefined,
  ])
})

test('every menu entry and every tile of the workbench opens a page', () => {
  const routes = buildRoutes(pageFiles, tableAt)
  const menus = routes.filter(({ pageName }) => pageName.some((file) => file.startsWith('menu.')))
  const entries = [...menus.flatMap(({ route }) => menuOf(`/${route}/`, routes)), ...workbench.drawerData.noapp]
  const addresses = entries.flatMap((entry) => [entry, ...(entry.detail ?? [])]).map(({ url }) => url.split('?')[0]!)
  const pages = pageFiles.map((file) => `/${file.replace(/\.\w+$/, '')}`)
  // Without this, an empty list of addresses would pass the next check.
  expect(addresses.length).toBeGreaterThan(80)
  expect(addresses.filter((address) => !pages.includes(address))).toEqual([])
})
