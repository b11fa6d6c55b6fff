/*
 * Checks how `cellOf` writes single values and how `setExcelOut` turns records into a row of
 * titles and the rows below it. Page data comes from the real tables, while the mocked `rowsOf`
 * plays the server: an answer queued with `mockResolvedValueOnce` serves one call. The tests share
 * `da`, `settings` and the mocks' call history, and nothing resets them in between, so the tests
 * about users set the ids they need themselves.
 */
import { expect, test, vi } from 'vitest'
import { places, tableAt } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { setExcelOut, type Row } from './export.ts'
import { pageData, startLoading } from '#app/common/page/page.ts'
import { GONE } from '#app/common/request/failure.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { cellOf } from '#app/common/text/texts.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), waitFor: (work: unknown) => work }))
// One empty record is the answer unless a test queues another, because `setExcelOut` returns false
// instead of titles for an empty list.
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(async () => [{}]), zuvData: vi.fn() }))

async function page(directory: string) {
  const route = `pages/tabbar/tabbar-5/group/${directory}`
  da.pageRout = places.map(({ route, data }) => ({ route, tbname: data.tbname, pageName: [] }))
  const fa = pageData(tableAt(route))
  await startLoading({}, fa, `/${route}/`)
  return fa
}

/**
 * One id is text and the other a number. The value 1001 must still find '1001', and 0 must give 否
 * here, although 0 without a column gives an empty cell.
 */
const choice = {
  id: 'a',
  title: '',
  type: 'radioGroup',
  items: [
    { name: '月结', _id: '1001' },
    { name: '否', _id: 0 },
  ],
}
/**
 * These items set the order in the cell: name before telphone, though the values below hold them
 * the other way round.
 */
const people = { id: 'a', title: '', type: 'array', items: [{ name: 'name' }, { name: 'telphone' }] }

// The expected times are in UTC+8: 1700000000000 is 22:13:20 on 14 November in UTC. The bar code
// has thirteen digits as well, but must stay text in a name column.
test.each([
  [0, ''],
  [false, ''],
  [undefined, ''],
  ['000123', '000123'],
  [12.5, 12.5],
  [1700000000000, '2023-11-15 06:13:20'],
  // a number with many digits need not be a time
  [0.30000000000000004, 0.30000000000000004],
  // an article from a spreadsheet may have its bar code as its name
  [6901234567890, '6901234567890', { id: 'name', title: '', type: 'autocomplete' }],
  [{ a: 1, b: 2 }, [1, 2]],
  [['x', 'y'], ' 1.x 2.y'],
  [1001, '月结', choice],
  [0, '否', choice],
  [31_536_000_000, '1971-01-01', { id: 'a', title: '', type: 'calendar', yearsBack: 30 }],
  [
    [
      { telphone: '1', name: '李' },
      { telphone: '2', name: '王' },
    ],
    ' 1.李,1 2.王,2',
    people,
  ],
])('the value %j is written into a file as %j', (value, cell, column?: any) =>
  expect(cellOf(value, column)).toEqual(cell),
)

test('an exported file has one row for each line of a delivery, with the customer and the article', async () => {
  const rows: Doc[] = [
    {
      supplier: '甲',
      register_date: 1700000000000,
      quote: [{ _id: 'g', name: '纸盒', size: '1.10' }],
      detail: [
        { productId: 'g', quantity: '1.50' },
        { productId: 'gone', quantity: 2 },
        { productId: 'g', quantity: 3, sold: { name: '旧纸盒', size: '9*9' } },
      ],
    },
    { supplier: '乙', detail: [] },
  ]
  vi.mocked(rowsOf).mockResolvedValueOnce(rows)
  const [titles, ...written] = (await setExcelOut(
    [{ _id: '1' }, { _id: '2' }],
    await page('production/outProduct'),
  )) as [string[], ...unknown[][]]
  const of = (row: unknown[], title: string) => row[titles.indexOf(title)]
  expect(written).toHaveLength(4)
  // The second line's article is not in `quote`, so its name is empty; the third has the name from
  // `sold`, not the present one. The last row ends after the record's own cells, hence undefined.
  // Quantities become numbers, but the size '1.10' stays text.
  expect(written.map((row) => [of(row, '客户'), of(row, '名称'), of(row, '尺寸'), of(row, '数量')])).toEqual([
    ['甲', '纸盒', '1.10', 1.5],
    ['甲', '', '', 2],
    ['甲', '旧纸盒', '9*9', 3],
    ['乙', undefined, undefined, undefined],
  ])
  expect(of(written[0]!, '创建时间')).toBe('2023-11-15 06:13:20')
  expect(titles).not.toContain('明细')
})

test('a user who exports a record that a colleague has deleted gets a message instead of a file', async () => {
  vi.mocked(rowsOf).mockResolvedValueOnce([])
  expect(await setExcelOut([{ _id: '1' }], await page('structure'))).toBe(false)
  expect(toast).toHaveBeenCalledWith(GONE)
})

test('exported attendance sheets and pay runs leave out birthdays and addresses; only pay runs have the workers’ payment accounts', async () => {
  const titlesOf = async (directory: string) =>
    ((await setExcelOut([{ _id: '1' }], await page(directory))) as string[][])[0]!
  // The user counts as the owner here because `groupInfo.uid` is his own id; below, another id
  // there takes the accounts out of the pay run.
  Object.assign(da, { uid: 'boss', groupInfo: { uid: 'boss' } })
  const personal = ['身份证明', '生日', '现在地址', '学历技能']
  const [days, pay] = [await titlesOf('personnel/attendance'), await titlesOf('finance/salary')]
  expect([...days, ...pay].filter((title) => personal.includes(title))).toEqual([])
  expect(days).toEqual(expect.arrayContaining(['统计月', '名称', '工号', '达标天数']))
  expect([days.includes('结算账号'), pay.includes('结算账号')]).toEqual([false, true])
  Object.assign(da, { groupInfo: { uid: 'somebody' } })
  expect(await titlesOf('finance/salary')).not.toContain('结算账号')
})

test('an exported list of departments has the time of entry in its last column', async () => {
  vi.mocked(rowsOf).mockResolvedValueOnce([{ structureName: '仓库' }])
  const [titles, row] = (await setExcelOut([{ _id: '1' }], await page('structure'))) as Row[]
  expect(titles!.at(-1)).toBe('创建时间')
  expect(row![0]).toBe('仓库')
})

test('the administrator exports what all users have written', async () => {
  const fa = pageData(tableAt('pages/tabbar/tabbar-5/feedBack'))
  const asked = async (uid: string) => {
    Object.assign(da, { uid })
    await setExcelOut([{ _id: '1' }], fa)
    return vi.mocked(rowsOf).mock.lastCall![0].matchObj
  }
  settings.adminUid = 'keeper'
  const _id = { $in: ['1'] }
  // The filter gets the writer's uid, but none for the user whose id is in `settings.adminUid`.
  expect([await asked('keeper'), await asked('writer')]).toEqual([{ _id }, { _id, uid: 'writer' }])
})

test('a user who exports the debts of his customers gets what the screen shows, but with full dates', async () => {
  const fa = await page('production/outProduct')
  // This action makes the list one of sums, so the given records are written without loading: the
  // default answer `[{}]` would leave the customer's cell empty.
  fa.zuvEvt1 = { datar: { tbname: 'T_outProduct', M_action: 'ChaXunFLSUM' } }
  const debts = [{ _id: 'c', supplier: '甲', dueAmount: 12, register_date: 1700000000000 }]
  const [titles, row] = (await setExcelOut(debts, fa)) as Row[]
  expect(titles).toEqual(expect.arrayContaining(['客户', '应收额']))
  expect(row).toEqual(expect.arrayContaining(['甲', 12, '2023-11-15 06:13:20']))
})
