import { expect, test, vi } from 'vitest'
import { places, tableAt } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { setExcelOut } from '#app/common/paper/export.ts'
import { pageData, startLoading } from '#app/common/page/page.ts'
import { fileOf } from './printing.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ waitFor: (work: unknown) => work }))
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(async () => []), zuvData: vi.fn() }))

test('a sheet gives the columns that the list of its records gives', async () => {
  da.pageRout = places.map(({ route, data }) => ({ route, tbname: data.tbname, pageName: [] }))
  const route = 'pages/tabbar/tabbar-5/group/structure'
  const fa = pageData(tableAt(route))
  await startLoading({}, fa, `/${route}/`)
  const { columns } = fa.tb_options!
  const row = columns.map(({ id }) => (id === 'structureName' ? '仓库' : id === 'gid' ? 'ours' : ''))
  const [titles, ...rows] = fileOf({ fa, grid: { options: { columns, data: [row, columns.map(() => '')] } } } as any)
  expect(titles).toEqual((await setExcelOut([], fa))[0])
  expect(rows).toEqual([titles!.map((title) => (title === '部组名称' ? '仓库' : ''))])
})
