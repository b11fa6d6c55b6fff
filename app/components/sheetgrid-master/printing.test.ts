/*
 * Checks which rows and columns an exported spreadsheet page contains. No request leaves the test:
 * `rowsOf` and `call` are mocked, and replies are queued before the code under test asks for them.
 * The first test compares `fileOf` with the list export. The other two pass the result of
 * `fetchMissing` to `tableOf`, which puts those rows below the loaded ones.
 */
import { expect, test, vi } from 'vitest'
import { places, tableAt } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { setExcelOut } from '#app/common/paper/export.ts'
import { pageData, startLoading } from '#app/common/page/page.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { rowOf } from '#app/common/sheet/sheetRows.ts'
import { call } from '#app/kit/cloud.ts'
import { fileOf, tableOf } from './printing.ts'
import { fetchMissing } from './unloaded.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ waitFor: (work: unknown) => work }))
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(async () => []), zuvData: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(), TOKEN_KEY: '' }))

test('an exported sheet has the same columns as an exported list', async () => {
  da.pageRout = places.map(({ route, data }) => ({ route, tbname: data.tbname, pageName: [] }))
  const route = 'pages/tabbar/tabbar-5/group/structure'
  const fa = pageData(tableAt(route))
  await startLoading({}, fa, `/${route}/`)
  const { columns } = fa.tb_options!
  // `gid` gets a value that must not reach the file: if it were exported, 'ours' would turn up in
  // the last check.
  const row = columns.map(({ id }) => (id === 'structureName' ? '仓库' : id === 'gid' ? 'ours' : ''))
  // The second row is blank and has no stored record, so `rowsInUse` drops it and one row is left.
  const [titles, ...rows] = fileOf({ fa, grid: { options: { columns, data: [row, columns.map(() => '')] } } } as any)
  // Queued after `startLoading` has finished, so that no request made during loading can use up
  // this reply.
  vi.mocked(rowsOf).mockResolvedValueOnce([{ structureName: '仓库' }])
  expect([titles, ...rows]).toEqual(await setExcelOut([{ _id: 's' }], fa))
  expect(rows).toEqual([titles!.map((title) => (title === '部组名称' ? '仓库' : ''))])
})

test('the CSV file of a sheet also has nameless records, and those that colleagues added after the sheet was loaded', async () => {
  const columns = ['name', 'count'].map((id) => ({ id, title: id, type: 'text' }))
  // Record 2 has an empty first cell but stays because it is stored; the last row has neither a
  // first cell nor a record.
  const data = [rowOf({ _id: '1', name: '纸盒', count: 1 }, columns), rowOf({ _id: '2', count: 2 }, columns), ['', '']]
  const fa = { ...pageData(tableAt('pages/tabbar/tabbar-5/group/structure')), optionid: 'ours' }
  const addedSince = { _id: '3', name: '礼盒', count: 3 }
  // Ids 1 and 2 are already on the sheet, so just 3 is left to fetch.
  vi.mocked(rowsOf).mockResolvedValueOnce([{ _id: addedSince._id }, { _id: '2' }, { _id: '1' }])
  vi.mocked(call).mockResolvedValueOnce({ data: { data: [addedSince] } })
  const rest = await fetchMissing({ fa, isLoad: 'noMore', grid: { options: { columns, data } } } as any)
  const [, ...rows] = tableOf({ columns, data } as any, rest)
  expect(rows).toEqual([
    ['纸盒', '1'],
    ['', '2'],
    ['礼盒', '3'],
  ])
})

test('a user who exports a sheet while its next rows are still loading gets each of them once', async () => {
  const columns = [{ id: 'name', title: 'name', type: 'text' }]
  const data = [rowOf({ _id: '1', name: '纸盒' }, columns)]
  const fa = { ...pageData(tableAt('pages/tabbar/tabbar-5/group/structure')), optionid: 'ours' }
  const rest = ['2', '3'].map((_id) => ({ _id, name: _id }))
  vi.mocked(rowsOf).mockResolvedValueOnce([{ _id: '3' }, { _id: '2' }, { _id: '1' }])
  vi.mocked(call).mockImplementationOnce(async () => {
    // Row 2 reaches the sheet while the request runs, and the reply below holds it as well.
    // Comparing with the rows present before the request would list it twice.
    data.push(rowOf(rest[0]!, columns))
    return { data: { data: rest } }
  })
  const unloadedRows = await fetchMissing({ fa, isLoad: 'more', grid: { options: { columns, data } } } as any)
  expect(tableOf({ columns, data } as any, unloadedRows)).toEqual([['name'], ['纸盒'], ['2'], ['3']])
})
