/*
 * Checks what a user reads when he deletes records. The first test takes one sheet through four
 * server replies in `removeAll`; its steps build on each other, since a mocked reply stays until
 * the next one replaces it. The second sends one of two new rows with the real `addRows`, then
 * reads the warning that `askToRemove` hands to the mocked dialog.
 */
import { expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import { zuvData } from '#app/common/request/request.ts'
import { addAll, rowOf } from '#app/common/sheet/sheetRows.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { askToRemove, removeAll } from './removal.ts'
import { addRows } from './storing.ts'

vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(), zuvData: vi.fn() }))
// Just `addAll` is replaced: `rowOf` and `storedRows` stay real, because `removal.ts` looks rows
// up there.
vi.mock(import('#app/common/sheet/sheetRows.ts'), async (original) => ({ ...(await original()), addAll: vi.fn() }))
// An empty text means no uses; with undefined, `removeAll` would end before it asks the user.
vi.mock('#app/common/record/erase.ts', () => ({ erase: vi.fn(), unused: {}, usesOf: async () => '' }))
vi.mock('#app/common/record/setSave.ts', () => ({ setSave: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({
  modal: vi.fn(async () => true),
  toast: vi.fn(),
  waitFor: (work: unknown) => work,
}))

test('a user who deletes all records is told whether the server has deleted them', async () => {
  const fa = {
    ...pageData({ tbname: 'T_test', tb_options: { tbname: '测试', columns: [] } } as any),
    optionid: 'our company',
  }
  fa.permission.del = true
  const data = [rowOf({ _id: 'used' }, [])]
  const sheet = { fa, grid: { options: { data } } } as any
  vi.mocked(zuvData).mockRejectedValue(new Error('offline'))
  expect(await removeAll(sheet)).toBe(false)
  expect(toast).toHaveBeenLastCalledWith('删除失败!')
  // all records are in use
  vi.mocked(zuvData).mockResolvedValue({ affectedDocs: 0 })
  // Nothing was deleted and the sheet still shows a stored row, so `areAllKept` turns the server's
  // success into a failure message.
  await removeAll(sheet)
  expect(toast).toHaveBeenLastCalledWith('删除失败!')
  // the sheet has only new rows, which the user has not saved
  data[0] = ['纸盒']
  await removeAll(sheet)
  expect(toast).toHaveBeenLastCalledWith('删除成功!')
  vi.mocked(zuvData).mockResolvedValue({ affectedDocs: 2 })
  expect(await removeAll(sheet)).toBe(true)
  expect(toast).toHaveBeenLastCalledWith('删除成功!')
})

test.each([
  ['got no answer', { isSaveUnanswered: true }],
  ['still runs', { saving: true }],
])('if the save of a new row %s, a user who deletes the row reads that it is perhaps stored', async (_, state) => {
  const columns = [{ id: 'name', title: '名称', type: 'text' }]
  const [sent, unsent] = [['纸盒'], ['礼盒']]
  // `remove` does nothing, so the confirmed deletion of the first row leaves the grid's data as it
  // was for the second.
  const grid = { options: { columns, data: [sent, unsent] }, remove() {} }
  // Either state belongs to the whole sheet, yet the doubt may show just for the row that was
  // sent.
  const sheet = { fa: pageData({ tbname: 'T_test' }), grid, ...state } as any
  vi.mocked(addAll).mockRejectedValueOnce(new Error('offline'))
  await addRows(sheet, [sent]).catch(() => {})
  const textOnDeleting = async (row: string[]) => {
    await askToRemove(sheet, [row])
    return vi.mocked(modal).mock.lastCall![0].loses
  }
  expect(await textOnDeleting(sent)).toContain('可能已经保存')
  expect(await textOnDeleting(unsent)).not.toContain('可能已经保存')
})
