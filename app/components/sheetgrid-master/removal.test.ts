import { expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import { zuvData } from '#app/common/request/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import { removeAll } from './removal.ts'

vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(), zuvData: vi.fn() }))
vi.mock('#app/common/record/erase.ts', () => ({ erase: vi.fn(), unused: {}, usesOf: async () => '' }))
vi.mock('#app/common/record/setSave.ts', () => ({ setSave: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({
  modal: async () => true,
  toast: vi.fn(),
  waitFor: (work: unknown) => work,
}))

test('a user who deletes all records is told whether the server has deleted them', async () => {
  const fa = {
    ...pageData({ tbname: 'T_test', tb_options: { tbname: '测试', columns: [] } } as any),
    optionid: 'our company',
  }
  fa.permission.del = true
  vi.mocked(zuvData).mockRejectedValue(new Error('offline'))
  expect(await removeAll({ fa } as any)).toBe(false)
  expect(toast).toHaveBeenLastCalledWith('删除失败!')
  vi.mocked(zuvData).mockResolvedValue({ affectedDocs: 2 })
  expect(await removeAll({ fa } as any)).toBe(true)
  expect(toast).toHaveBeenLastCalledWith('删除成功!')
})
