/*
 * Runs `UpdateAll` against mocked storing functions to see what the user learns when an answer
 * gets lost. The real `storedRows` and `refusals` carry the outcome: a mock changes or rejects,
 * and `UpdateAll` derives the list reload and the messages from that.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { passed } from '#model/check/result.ts'
import { pageData } from '#app/common/page/page.ts'
import { rowOf, storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { once } from '#app/kit/bus.ts'
import { CloudError } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { emptyHistory } from './history.ts'
import { UpdateAll } from './saving.ts'
import { refusals } from './sheet.ts'
import { addRows, unmarkOtherDefaults, updateRow } from './storing.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ modal: vi.fn(), toast: vi.fn(), waitFor: (work: any) => work(() => {}) }))
vi.mock('./checks.ts', () => ({ valueCheck: async () => passed('') }))
vi.mock('./storing.ts', () => ({
  addRows: vi.fn(),
  // Must return a promise, since `saveAll` calls `catch` on the result.
  showNumbers: async () => {},
  unmarkOtherDefaults: vi.fn(),
  updateRow: vi.fn(),
}))

const columns = ['name', 'phone'].map((id) => ({ id, title: id, type: 'text' }))
const sheetOf = (...data: Cells[]): any => ({
  fa: { ...pageData({ tbname: 'T_address' }), tb_options: { columns }, permission: { add: true, edit: true } },
  grid: { options: { columns, data }, yOf: (row: Cells) => data.indexOf(row), refresh() {} },
  history: emptyHistory(),
})
/**
 * Status 0 leads to `stopUnanswered`, which ends the save; a status such as 409 refuses just the
 * row.
 */
const noAnswer = new CloudError('连接失败，请检查网络！', 0)

beforeEach(() => void vi.clearAllMocks())

test('a new default address is stored, but the request to unmark the old one gets lost: the user is told, and his list loads the new address', async () => {
  const row = ['工坊', '1']
  const reloadList = vi.fn()
  once('listEvent', reloadList)
  // The new entry in `storedRows` is how `UpdateAll` notices that the row was stored. The result
  // must be true, or `addGroup` stops the save.
  vi.mocked(addRows).mockImplementationOnce(async () => Boolean(storedRows.set(row, { record: {}, cells: [...row] })))
  vi.mocked(unmarkOtherDefaults).mockImplementationOnce(async () => {
    // The stored cells now differ from the row, so comparing cells would not show that it was
    // stored.
    storedRows.get(row)!.cells[1] = ''
    throw noAnswer
  })
  await UpdateAll(sheetOf(row))
  expect(toast).toHaveBeenCalledWith(noAnswer.message)
  expect(reloadList).toHaveBeenCalledOnce()
})

test('the answer to one changed row gets lost: the user still reads why the server has refused the next one', async () => {
  const rows = ['甲', '乙'].map((name) => rowOf({ _id: name, name, phone: '' }, columns))
  // Changed after `rowOf`, so both are stored rows with edits and go to `updateRow`, in one group
  // as 2 is below `SENT_TOGETHER`.
  for (const row of rows) row[1] = '123'
  vi.mocked(updateRow)
    .mockRejectedValueOnce(noAnswer)
    .mockImplementationOnce(async () => {
      // The refusal arrives after the first row has failed. Without `allSettled` in `sendAll`,
      // `showRefused` would run before this reason is in the list.
      await new Promise((resolve) => setTimeout(resolve, 20))
      throw new CloudError('phone 123 已存在', 409)
    })
  await UpdateAll(sheetOf(...rows))
  expect(refusals.get(rows[1]!)?.reason).toBe('phone 123 已存在')
  expect(modal).toHaveBeenCalledOnce()
})
