/*
 * Checks how monthly sums become the texts of tiles, and how rows of customers and work become
 * chart series. The tests of tiles and charts pass the real table definitions from `data.ts` to
 * `tilesOf` and `chartsOf`, so titles such as 收入 and 结余 must go on existing there. The remaining
 * tests give small handmade rows straight to `bestCustomers`, `outputByStaff` and
 * `withSalesValue`.
 */
import { expect, test } from 'vitest'
import data from './data.ts'
import { bestCustomers, chartsOf, largeUnit, outputByStaff, tilesOf, withSalesValue } from './reports.calc.ts'
import type { Figures } from './reports.calc.ts'

const months = ['2026-01', '2026-02']
/**
 * Gives each tile that has a `tbname` an empty list. An empty list means a table without records,
 * while a title missing from `sums` means a table that the user may not see.
 */
const nothing = Object.fromEntries(data.mainData.flatMap((tile) => ('tbname' in tile ? [[tile.title, []]] : [])))
const figures = (sums: Figures['sums'], more: Partial<Figures> = {}): Figures => ({ months, sums, ...more })
const values = (sums: Figures['sums']) =>
  Object.fromEntries(tilesOf(data.mainData, figures(sums)).map(({ title, val }) => [title, val]))

// In the first case the total is 199998, but no month reaches 100000, so the sum stays in 元. In
// the second, one month is 100000: 收入 is 125000, or 12.5万, and 结余 is 125000 - 300.4 = 124699.6,
// which also rounds to 12.5万.
test.each([
  ['the unit follows the greatest month, not the total', { 收入: [99_999, 99_999] }, ['199998', '199998元', '']],
  ['ten thousands', { 收入: [100_000, 25_000], 开支: [0.4, 300] }, ['12.5', '12.5万', '万元']],
  ['hundreds of millions', { 收入: [100_000_000, 0] }, ['1', '1亿', '亿元']],
  ['more spent than earned', { 开支: [0, 300.4] }, ['0', '-300元', '']],
  ['a total that ends in .5 is rounded up', { 收入: [10.1, 20.4] }, ['31', '31元', '']],
])('sums are shown in their unit: %s', (_, sums, [income, balance, unit]) => {
  expect(largeUnit(figures({ ...nothing, ...sums }))).toBe(unit)
  expect(values({ ...nothing, ...sums })).toMatchObject({ 收入: income, 结余: balance })
})

test('a table that the user may not see has no tile and no chart', () => {
  expect(values({ 销售额: [1, 2], 收入: [1, 2] })).toEqual({ 销售额: '3', 收入: '3' })
  expect(chartsOf(data.mainData, figures({}), '青木')).toEqual([])
})

test('a company without records has empty charts', () => {
  const [trend, output, pie, progress] = chartsOf(
    data.mainData,
    figures(nothing, { output: [], customers: [] }),
    '青木',
  )
  expect(trend).toMatchObject({ group: '青木 演示数据', opts: { series: [], unit: '元', categories: months } })
  expect(pie!.group).toBe('绩优客户(元)')
  for (const chart of [output, pie, progress]) expect(chart!.opts.series).toEqual([])
})

test('the chart shows the five best customers, and the sales of all others as one', () => {
  const rows = [9, 5, 4, 3, 2, 1, 0.5].map((amount, at) => ({ _id: `${at}`, amount }))
  // The amounts already descend, so index 4 holds the fifth customer with 2, and the two after him
  // add up to 1 + 0.5 = 1.5.
  expect(bestCustomers(rows).slice(4)).toEqual([
    { name: '4', data: 2 },
    { name: '其它', data: 1.5 },
  ])
  // The sixth customer bought for 0, so there is nothing to put under 其它.
  expect(bestCustomers([...rows.slice(0, 5), { _id: 'x', amount: 0 }])).toHaveLength(5)
})

test('the chart adds up the work of each worker by month, and leaves out work without a worker', () => {
  const workOf = (staffName: string | undefined, month: string, amount1: number) => ({
    ...(staffName && { staffName }),
    register_date: month,
    amount1,
  })
  const work = [
    workOf('沈秋分', '2026-02', 0.1),
    workOf('罗惊蛰', '2026-01', 5),
    workOf('沈秋分', '2026-02', 0.2),
    workOf(undefined, '2026-01', 9),
  ]
  // In floating point 0.1 + 0.2 is slightly more than 0.3, so this passes only if the sums are
  // rounded. Each `data` list follows the order of `months`, with 0 for a month without work.
  expect(outputByStaff(work, months)).toEqual([
    { name: '沈秋分', data: [0, 0.3] },
    { name: '罗惊蛰', data: [5, 0] },
  ])
})

// The price of one piece is amount / quantity of the sales line, here 100 / 5 = 20 or -100 / -5 =
// 20. Times the worker's quantity this gives 2 * 20 = 40 or -2 * 20 = -40, so the sign of the
// result comes from his own record.
test.each([
  ['adds his part of the value of goods sold', 5, 100, 2, 40],
  ['subtracts his part of the value of goods taken back', -5, -100, -2, -40],
  ['subtracts the value of goods whose quantity in his work record is below zero', 5, 100, -2, -40],
])('for each worker the chart %s', (_, soldQuantity, amount, quantity, value) => {
  const quote2 = [{ _id: 'line', quantity: soldQuantity, amount }]
  expect(withSalesValue({ detail: [{ productId: 'line', quantity }], quote2 }).amount1).toBe(value)
})
