/*
 * Checks how rows of a price list, keyed by their Chinese headings, become new articles, and what
 * the user hears about rows that are left out or misread. The cases feed plain row objects to the
 * functions of goods.calc.ts. Row numbers in the messages are those of the sheet, so with headings
 * in row 1 the first object stands in row 2.
 */
import { expect, test } from 'vitest'
import { rowsBelow } from '#app/common/sheet/readSheet.ts'
import {
  isGoodsList,
  keyOf,
  newGoods,
  namelessWarning,
  repeatWarning,
  unreadStockWarning,
  titles,
  unknownTitles,
} from './goods.calc.ts'

const stamps = { now: 5, uid: 'me', gid: 'us' }
const row = (名称: string, more = {}) => ({ 名称, 尺寸: '787*1092', 克重: 250, ...more })
const names = (rows: object[], storedGoods: object[] = []) =>
  newGoods(rows, storedGoods, stamps).map((goods) => goods.name)

test('an article that stands in several rows is imported once, and a stored article is not imported again', () => {
  // The description 0 counts as none, so the second row repeats the first, while 双面 makes a
  // separate article.
  const rows = [row('白卡'), row('白卡', { 描述: 0 }), row('牛皮'), row('白卡', { 描述: '双面' }), row('珠光')]
  expect(names(rows)).toEqual(['白卡', '牛皮', '白卡', '珠光'])
  expect(names(rows, newGoods(rows, [], stamps))).toEqual([])
  // The nameless row is skipped, and the stored height "250" matches the number 250.
  expect(names([row(''), row('白卡')], [{ name: '白卡', size: '787*1092', height: '250' }])).toEqual([])
})

test('a row of a price list becomes an article whose stock is counted', () => {
  // 44197.5 is a spreadsheet date, noon on 2021-01-01, and register_date holds that noon in UTC+8.
  // up_time comes from the stamps instead.
  const [goods] = newGoods([row('白卡', { 单位1: '张', 单价: 1.2, 更新时间: 44_197.5 })], [], stamps)
  expect(goods).toMatchObject({
    name: '白卡',
    brand: '',
    height: 250,
    unit: '张',
    unitPrice: 1.2,
    classify: '特种纸',
    isStatistics: 1,
    existCount: 0,
    register_date: 1_609_473_600_000,
    up_time: 5,
    uid: 'me',
    gid: 'us',
  })
  expect(keyOf(goods!)).toBe('白卡--787*1092-250-张')
})

test('a list that the app has exported keeps units, prices, stock and colours', () => {
  const exportedRow = { 名称: '牛皮纸', 单位: '令', 采购价: 80, 销售价: '95.5', 是否统计: '是', 分类: '纸', 存量: 12 }
  const rows = [
    { ...exportedRow, 颜色: '白', 创建时间: '2023-11-15 06:13:20' },
    { ...exportedRow, 颜色: '棕' },
  ]
  // Only the colour tells the two rows apart, so the stored 棕 stops one of them and 白 remains.
  const goods = newGoods(rows, [{ name: '牛皮纸', unit: '令', color: '棕' }], stamps)
  const values = { unit: '令', buyPrice: 80, unitPrice: '95.5', isStatistics: '1', classify: '纸', existCount: 12 }
  expect(goods).toMatchObject([{ ...values, color: '白', register_date: 1_700_000_000_000 }])
})

test('the user is told which columns of his list are unknown', () => {
  expect(unknownTitles([row('白卡', { 单位1: '张' }), row('牛皮', { 产地: '浙江', '': 1 })])).toEqual(['产地'])
})

// Prices lose separators and units and are rounded to four decimals. Text without a number stays,
// and 0 becomes empty.
test.each([
  ['1,200元', '1200'],
  ['3.3000000000000003', '3.3'],
  [10 / 3, 3.3333],
  ['面议', '面议'],
  [0, ''],
])('a price of %j is taken as %j', (单价, unitPrice) =>
  expect(newGoods([row('白卡', { 单价 })], [], stamps)).toMatchObject([{ unitPrice }]),
)

test('the user hears in which row of the sheet a name is missing', () => {
  // The empty object is not reported but still takes up row 3, so the first nameless row is row 4.
  expect(namelessWarning([row('白卡'), {}, row(''), row('牛皮'), row('')])).toBe('2行没有名称，未导入，最先是第4行')
  expect(namelessWarning([row('白卡'), {}])).toBe('')
})

test('the row without a name is counted from the top of the sheet, also if a title stands above the headings', () => {
  // The headings stand in row 3 here. Counting as if they stood in row 1 would give 3 instead of
  // 5.
  const sheet = [['二月价目表'], [null], ['名称', '尺寸'], ['白卡', '787*1092'], [null, '889*1194']]
  expect(namelessWarning(rowsBelow(sheet, titles))).toContain('最先是第5行')
})

test.each([
  [[row('白卡')], true],
  [[{}, row('白卡')], true],
  [[{ 名称: '白卡' }], true],
  [[{ 名称: '白卡', 销售价: 3 }], true],
  [[{ 名称: '', 销售价: 3 }, row('牛皮')], false],
  [[{ 名称: '张三', 手机: '139', 创建时间: '2027-01-01' }], false],
  [[], false],
])('a list of goods is recognised by its columns and its first filled row: %j', (rows, expected) => {
  expect(isGoodsList(rows)).toBe(expected)
})

test('the user hears how many rows are left out, because their article is stored already or stands further up', () => {
  // 牛皮 in row 3 is stored and 白卡 in row 5 repeats row 2. The empty and the nameless row don't
  // count.
  const rows = [row('白卡', { 存量: 10 }), row('牛皮', { 存量: '12箱' }), {}, row('白卡', { 存量: 5 }), row('')]
  const stored = [{ name: '牛皮', size: '787*1092', height: 250 }]
  expect(repeatWarning(rows, stored)).toBe('2行商品已有或重复，未导入，最先是第3行')
  expect(repeatWarning([row('白卡'), row('')], stored)).toBe('')
  // 12箱 is unreadable, but its row is not imported anyway, so no warning is due.
  expect(unreadStockWarning(rows, stored)).toBe('')
})

test('a stock that is no number is 0, and the user hears where it stands', () => {
  // An empty stock is 0 without a warning. 12箱 in row 4 and 1e999 in row 5, which overflows to
  // infinity, are the two reported.
  const stocks = ['1,200个', '', '12箱', '1e999', -3]
  const rows = stocks.map((存量, at) => row(`白卡${at}`, { 存量 }))
  expect(newGoods(rows, [], stamps).map(({ existCount }) => existCount)).toEqual(['1200', 0, 0, 0, -3])
  expect(unreadStockWarning(rows, [])).toBe('2行存量不是数字，按0导入，最先是第4行')
})
