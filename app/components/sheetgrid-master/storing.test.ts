/*
 * Runs `updateRow` and `unmarkOtherDefaults` on plain rows and a stub grid, with the requests to
 * the server mocked. `rowOf` builds each row, the test overwrites its cells as a user would, and
 * the stored version that the row is compared with decides what is sent. The tests then check the
 * content of the request, the cells, or what still counts as changed.
 */
import { expect, test, vi } from 'vitest'
import { SEEN_FIELDS } from '#model/request.ts'
import { pageData } from '#app/common/page/page.ts'
import { rowOf, upOldData } from '#app/common/sheet/sheetRows.ts'
import { call } from '#app/kit/cloud.ts'
import { changesOf } from './sheet.ts'
import { unmarkOtherDefaults, updateRow } from './storing.ts'

vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(), TOKEN_KEY: '' }))
// Only the request is replaced: `rowOf` and `storedRows` stay real, since `updateRow` looks up the
// stored version of the row there.
vi.mock(import('#app/common/sheet/sheetRows.ts'), async (original) => ({ ...(await original()), upOldData: vi.fn() }))

test('what the user types while a row is being saved stays, even if the server answers another value', async () => {
  const columns = ['discount', 'dueAmount'].map((id) => ({ id, title: id, type: 'number' }))
  const row = rowOf({ _id: '1', discount: 0, dueAmount: 90 }, columns)
  const sheet = { fa: pageData({ tbname: 'T_test' }), grid: { options: { columns, data: [row] }, refresh() {} } } as any
  row[0] = '5'
  vi.mocked(upOldData).mockImplementationOnce(async () => {
    // This runs after `keepAsSent` has copied the cells as '5' and 90. The answer writes 5 and 85
    // into the row, then the typed '8' is put back, so only the discount still differs from the
    // stored 5.
    row[0] = '8'
    return { code: 200, data: { updated: 1, data: [{ discount: 5, dueAmount: 85 }] } } as any
  })
  expect(await updateRow(sheet, row)).toBe('1')
  expect(row).toEqual(['8', 85])
  expect(changesOf(sheet, row)).toEqual({ discount: '8' })
})

test('a user who overwrites an amount that a colleague has changed is refused once; his next save is stored', async () => {
  const columns = ['amount', 'price'].map((id) => ({ id, title: id, type: 'number' }))
  const row = rowOf({ _id: '1', amount: 1000, price: 2 }, columns)
  const sheet = { fa: pageData({ tbname: 'T_test' }), grid: { options: { columns, data: [row] }, refresh() {} } } as any
  Object.assign(row, ['1200', '3'])
  const storedNow = ['150', '2']
  // The reset drops the calls of the test above, which would otherwise be counted below. `agree`
  // lists the amounts in column order, as texts; `sendChanges` turns them into numbers and keeps
  // them as the stored cells, so the second save sends 150 as seen instead of 1000.
  vi.mocked(upOldData).mockReset().mockRejectedValueOnce({ agree: storedNow })
  await expect(updateRow(sheet, row)).rejects.toBeDefined()
  vi.mocked(upOldData).mockResolvedValueOnce({ code: 200, msg: '', data: { updated: 1 } })
  expect(await updateRow(sheet, row)).toBe('1')
  expect(vi.mocked(upOldData).mock.calls.map(([, , content]) => content[SEEN_FIELDS])).toEqual([
    { amount: 1000, price: 2 },
    { amount: 150, price: 2 },
  ])
})

test('the sheet also sends the old version of a changed list, so that the server keeps what colleagues have added', async () => {
  const columns = ['name', 'liaisons'].map((id) => ({ id, title: id, type: id === 'name' ? 'text' : 'array' }))
  const row = rowOf({ _id: '1', name: '甲', liaisons: [{ name: '乙' }] }, columns)
  const sheet = { fa: pageData({ tbname: 'T_test' }), grid: { options: { columns, data: [row] }, refresh() {} } } as any
  Object.assign(row, ['甲行', [{ name: '乙' }, { name: '丙' }]])
  vi.mocked(upOldData).mockResolvedValueOnce({ code: 200, msg: '', data: { updated: 1 } })
  await updateRow(sheet, row)
  // The name has changed too, but it is neither an amount nor a list, so its old version is not
  // sent.
  expect(vi.mocked(upOldData).mock.lastCall![2][SEEN_FIELDS]).toEqual({ liaisons: [{ name: '乙' }] })
})

test('if a user marks two new addresses as the default, only the second one stays marked, on the server and in the sheet', async () => {
  const columns = ['_id', 'theDefault'].map((id) => ({ id, title: id, type: id === '_id' ? 'text' : 'radio' }))
  const rows = ['a', 'b'].map((_id) => rowOf({ _id, theDefault: '1' }, columns))
  const fa = { ...pageData({ tbname: 'T_address' }), tb_options: { columns } }
  const sheet = { fa, grid: { options: { columns, data: rows }, refresh() {} } } as any
  // One after the other: the first run sets the mark of row b to 0, so the second run finds it
  // only in `changed`, writes it back and sets row a to 0.
  for (const row of rows) await unmarkOtherDefaults(sheet, row, { theDefault: '1' })
  expect(vi.mocked(call).mock.lastCall).toMatchObject(['ZSGC', { M_action: 'MoRen', matchObj: { _id: 'b' } }])
  expect(rows).toEqual([
    ['a', 0],
    ['b', '1'],
  ])
})
