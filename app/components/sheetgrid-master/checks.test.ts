import { expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { tableAt } from '#app/tables.ts'
import { heads } from '#app/words/heads.ts'
import { surroundings } from '#app/common/check/index.ts'
import { pageData } from '#app/common/page/page.ts'
import { rowOf } from '#app/common/sheet/sheetRows.ts'
import { dataSet } from './changes.ts'
import { valueCheck } from './checks.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(), TOKEN_KEY: '' }))

/**
 * Typed values are written over the row that rowOf has made, so those cells can differ from the
 * stored record. The others count as unchanged, and the table's own checks skip them.
 */
function sheetWith(route: string, stored: Doc | undefined, typed: Doc, valueChecks: Record<string, string[]>) {
  const fa = pageData(tableAt(`pages/tabbar/tabbar-5/group/${route}`))
  const { columns } = fa.tb_options!
  fa.headArr = heads(columns)
  for (const column of columns) column.valueCheck = valueChecks[column.id]
  const row = stored ? rowOf(stored, columns) : columns.map(() => '')
  columns.forEach(({ id }, x) => id in typed && (row[x] = typed[id]))
  const data = [row, columns.map(() => '')]
  const grid = { options: { columns, data }, yOf: () => 0, refresh() {} }
  return { row, columns, sheet: { fa, grid, unfinished: Promise.resolve() } as any }
}

async function checkBeforeSave(
  route: string,
  stored: Doc | undefined,
  typed: Doc,
  valueChecks: Record<string, string[]> = {},
) {
  const { sheet, columns } = sheetWith(route, stored, typed, valueChecks)
  // With y2 different from y1, valueCheck takes this for the check before a save: values are then
  // collected only down to row 0, not from the whole column.
  const { result, msg } = await valueCheck(sheet, { x1: 0, y1: 0, x2: columns.length - 1, y2: 1 })
  return result || msg
}

// A stored telephone number of 12 passes because it is unchanged. The 50 emoji have a string
// length of 100 but count as 50 characters, so they fit the limit.
test.each<[string, Doc | undefined, Doc, unknown]>([
  ['personnel/staff', undefined, { name: '林小雨', telphone: '12' }, expect.stringContaining('手机 格式有误')],
  ['personnel/staff', undefined, { name: '林小雨', telphone: '13000000001' }, true],
  ['personnel/staff', { _id: '1', telphone: '12' }, { name: '林小雨' }, true],
  [
    'personnel/staff',
    undefined,
    { name: '林小雨', remark: '长'.repeat(51) },
    expect.stringContaining('备注 字数介于 0~50 个'),
  ],
  ['personnel/staff', undefined, { name: '林小雨', remark: '👍'.repeat(50) }, true],
  // a text above the limit is accepted if the stored one was even longer
  ['personnel/staff', { _id: '1', remark: '长'.repeat(60) }, { name: '林小雨', remark: '长'.repeat(55) }, true],
  [
    'personnel/attendance/attClass',
    undefined,
    { name: '早班', lateMinute: '十' },
    expect.stringContaining('迟到分钟 请输入数字'),
  ],
  ['structure', undefined, { structureName: '部' }, expect.stringContaining('部组名称 字数介于 2~6 个')],
])(
  'a spreadsheet with the columns of %s takes and refuses the same as the form: stored %j, typed %j',
  async (route, stored, typed, answer) => {
    expect(await checkBeforeSave(route, stored, typed)).toEqual(answer)
  },
)

test('stored column settings can add checks with limits, such as 2 to 3 letters; unknown checks are ignored', async () => {
  // The sheet fills in `str` itself, so 2 and 3 go by position to the remaining parameters of
  // isLength. The residence typed below has 5 characters and is refused.
  const valueChecks = { jobNum: ['isNotEmpty(str)'], residence: ['isLength(str, 2, 3)', 'unheardOf(str)'] }
  const typed = { name: '林小雨', jobNum: '', residence: '很远的地方' }
  const answer = await checkBeforeSave('personnel/staff', undefined, typed, valueChecks)
  expect(answer).toMatch(/工号 .*；.*住宿 字数介于 2~3 个；$/)
})

test('without a network the sheet accepts a value that only the server can check, and checks it when the user saves', async () => {
  vi.spyOn(surroundings, 'zuvData').mockRejectedValue('offline')
  const typed = { name: '林小雨', address: '示例街1号' }
  const { sheet, row, columns } = sheetWith('personnel/staff', undefined, typed, { address: ['isNoRepeat(str)'] })
  const x = columns.findIndex(({ id }) => id === 'address')
  expect(await dataSet(sheet, { row, x, value: row[x], old: '', selectId: '' })).toBe('')
  expect(row[x]).toBe(typed.address)
  // dataSet catches the rejection and accepts the value, but valueCheck passes it on, so a caller
  // that saves learns that the check did not run.
  await expect(checkBeforeSave('personnel/staff', undefined, typed, { address: ['isNoRepeat(str)'] })).rejects.toBe(
    'offline',
  )
})
