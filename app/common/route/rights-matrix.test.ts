/*
 * Checks the matrix on which a manager ticks rights, with routes built from the app's own page
 * files and tables. Rows are looked up by their Chinese names, so a renamed table or a moved page
 * directory can change the results here.
 */
import { expect, test } from 'vitest'
import pageFiles from 'virtual:page-files'
import { tableAt } from '#app/tables.ts'
import { buildRoutes } from './build.ts'
import { matrixRows, noteOn } from './rights-matrix.ts'

const routes = buildRoutes(pageFiles, tableAt)
const names = matrixRows(routes, '').map((row) => row.cnName)
const look = { add: false, del: false, edit: false, look: true }
const rightToMenus = { tbname: '', permission: look }

test('a manager sets rights for the tables and menus of his company, in the order of the menus', () => {
  const some = ['报销', '财务', '集团联系人', '人事', '员工', '商品入库', '生产', '商品名称', '记工', '部组']
  // `filter` keeps the order of `names`, so this one comparison checks both that the ten rows
  // exist and how they are sorted.
  expect(names.filter((name) => some.includes(name))).toEqual(some)
})

test.each(['用户', '集团', '朋友', '版本', '颜色', '出库明细', '测试', '地址', '简历', '反馈', 'Vesko'])(
  'a manager sets no rights for %s',
  (name) => {
    // Without this check, a misspelt name would pass the next one, since it would be missing there
    // too.
    expect(routes.some((entry) => entry.cnName === name)).toBe(true)
    expect(names).not.toContain(name)
  },
)

test('only rows for which the position has a right are ticked, and the page can hide rows', () => {
  const rows = matrixRows(routes, [rightToMenus], ['商品名称'])
  expect(rows.filter((row) => row.check).map((row) => row.cnName)).toEqual(['财务', '人事', '生产'])
  expect(rows.some((row) => row.cnName === '商品名称')).toBe(false)
})

test.each([
  [['财务', '人事', '生产'], '只用来打开工作台的模块'],
  [['商品名称', '盘点'], ''],
])('when a manager ticks one of %j for a new position, all of these are ticked, and a note says why', (shared, use) => {
  const rows = matrixRows(routes, '')
  const [first, ...others] = shared.map((name) => rows.find((row) => row.cnName === name)!)
  // Only the first row is ticked; the others follow because `matrixRows` gave them the same
  // permission object.
  first!.permission.look = true
  for (const other of others) {
    expect(other.check).toBe(true)
    expect(noteOn(first!, rows)).toContain(`“${other.cnName}”`)
  }
  expect(noteOn(first!, rows)).toContain(use)
  // The expected names come from `rows` in their own order, so this also fails if a row of another
  // table got ticked.
  expect(rows.filter((row) => row.check).map((row) => row.cnName)).toEqual(
    rows.filter((row) => shared.includes(row.cnName)).map((row) => row.cnName),
  )
})
