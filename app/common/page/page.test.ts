/*
 * Checks how a page's data is built from its table's description and the options in its address.
 * `open` runs both steps of that, `pageData` and then `startLoading`, which fills the same object
 * in place. The route list must be in `da.pageRout` first, since quoted tables and sheets are
 * looked up there, and `startLoading` calls `firstPage` while it is empty.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import pageFiles from 'virtual:page-files'
import { tableAt } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { buildRoutes } from '#app/common/route/build.ts'
import { pageData, sheetOf, startLoading } from './page.ts'

vi.mock('#app/common/request/request.ts', () => ({}))

const GROUP = 'pages/tabbar/tabbar-5/group'

beforeAll(() => {
  da.pageRout = buildRoutes(pageFiles, tableAt)
})

async function open(route: string, options: Record<string, string> = {}) {
  const fa = pageData(tableAt(route))
  // `fillLines` cuts one character off each end of the route before it looks up the line table,
  // hence both slashes.
  return { fa, mode: await startLoading(options, fa, `/${route}/`) }
}

/** The address of a line's form has a `tempId` but no `_id`: the form takes the line from `da.tempData`. */
test.each([
  [{ id: 'g', back: '2' }, 'id', 'TianJia', ''],
  [{ back: '1', SelId: 'g' }, 'SelId', 'ChaXun', ''],
  [{ gid: 'g', id: 'x' }, 'gid', 'ChaXun', ''],
  [{ _id: 'r' }, '_id', 'XiuGai', 'r'],
  [{ tempId: 'r' }, 'tempId', 'XiuGai', undefined],
  [{ back: '1' }, undefined, 'ChaXun', ''],
])('of the options %j, the one that sets the mode of a page is %s', async (options, opid, M_action, _id) => {
  const { fa, mode } = await open(`${GROUP}/structure`, options)
  // The first key ending in "Id" or "id" wins: `{ gid: 'g', id: 'x' }` gives `gid`, which has no
  // entry in `settingsByMode`, so the action is unchanged.
  expect(mode).toEqual({ opid, optionid: opid && Object.entries(options).find(([key]) => key === opid)![1] })
  expect(fa).toMatchObject({ M_action, Col: { _id, structureName: '' } })
})

test('a delivery knows the table of goods, and piece work knows the tables of deliveries and of goods', async () => {
  const { fa: delivery } = await open(`${GROUP}/production/outProduct`)
  expect(delivery.quote.tbname).toBe('T_Product')
  const { columns, listMode } = delivery.detail.tb_options!
  expect(listMode.length).toBeGreaterThan(2)
  // `ind` counts all columns, hidden ones too: if column 0 gets no slot, the first slot can have
  // `ind` 1.
  for (const slot of listMode) expect(columns[slot.ind!]).toMatchObject({ id: slot.colname, title: slot.cnColName })

  const { fa: work } = await open(`${GROUP}/production/work`)
  // `getQuote` follows card columns two levels deep, and each level gets its own empty record.
  expect([work.quote.tbname, work.quote.quote.tbname]).toEqual(['T_outDetail', 'T_Product'])
  expect(work.quote.quote.Col).toMatchObject({ name: '' })
})

test('a page that changes its columns leaves other pages of the same table as they are', async () => {
  // Both pages start from one description, so without the deep copy in `pageData` the changes to
  // `one` would show in `other`.
  const [{ fa: one }, { fa: other }] = [await open(`${GROUP}/structure`), await open(`${GROUP}/structure`)]
  one.tb_options!.columns[0]!.readOnly = true
  one.config.title = 'x'
  expect(other.tb_options!.columns[0]!.readOnly).not.toBe(true)
  expect(other.config.title).toBe('请稍候...')
  expect(other.tb_options!.columns.find((column) => column.id === 'structureSuperior')).toMatchObject({
    gotoURL: `/${GROUP}/structure/`,
    selColName: 'structureName',
  })
})

test.each([
  ['staff have a sheet beside their list', `${GROUP}/personnel/staff`, `/${GROUP}/personnel/staff/Table`],
  [
    'goods have their sheet where their stock is counted',
    `${GROUP}/production/product`,
    `/${GROUP}/production/takeStock/Table`,
  ],
  ['the list of companies leads to no sheet, since the only sheet of its table has different fields', GROUP, undefined],
  ['deliveries have no sheet', `${GROUP}/production/outProduct`, undefined],
])('%s', (_, route, sheet) => {
  // A folder qualifies only if it has a `Table` page and its columns have the same ids and types
  // in the same order.
  expect(sheetOf(pageData(tableAt(route)), `${route}/List`)).toBe(sheet)
})
