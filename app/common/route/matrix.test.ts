/*
 * Builds the routes from the app's own page list and tables, and checks the matrix made of them:
 * which rows it has, which are ticked, and that rows of one table change together.
 */
import { expect, test } from 'vitest'
import { pageList } from '#app/pages.ts'
import { tableAt } from '#app/tables.ts'
import { buildRoutes } from './build.ts'
import { matrixRows } from './matrix.ts'

const routes = buildRoutes(
  pageList.filter((page) => page.startsWith('pages/')).map((page) => `${page}.ts`),
  tableAt,
)
const look = { add: false, del: false, edit: false, look: true }

test('the matrix has a row for each table that positions have rights in', () => {
  // '' is not an array, so it counts as no stored rights.
  const names = matrixRows(routes, '').map((row) => row.cnName)
  expect(names.join(' ')).toBe(
    '投诉 地址 反馈 报销 收款 借款 财务 付款 结算 集团联系人 考勤 考勤班次 考勤数据 审核 请假 人事 其它待遇 职位 员工 待遇 ' +
      '商品入库 生产 商品出库 商品名称 盘点 记工 股份 部组 简历 Vesko',
  )
})

test('rows show what the position holds, by their table', () => {
  const rows = matrixRows(routes, [{ tbname: '', permission: { ...look } }], ['商品名称'])
  expect(rows.filter((row) => row.check).map((row) => row.cnName)).toEqual(['财务', '人事', '生产'])
  // 财务 and 人事 both have the table name '', so they hold one permission object, and a tick on
  // either shows on both.
  rows.find((row) => row.cnName === '人事')!.permission.edit = true
  expect(rows.find((row) => row.cnName === '财务')!.permission).toEqual({ ...look, edit: true })
  expect(rows.some((row) => row.cnName === '商品名称')).toBe(false)
})
