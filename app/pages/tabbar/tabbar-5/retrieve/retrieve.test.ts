import { expect, test, vi } from 'vitest'
import { zuvData } from '#app/common/request/request.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { modal } from '#app/kit/dialogs.ts'
import retrieve from './retrieve.vue'

vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn() }))
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: vi.fn(),
  modal: vi.fn(async () => true),
  waitFor: (work: unknown) => work,
}))
vi.mock('#app/kit/pages.ts', () => ({ redirectTo: vi.fn() }))

const closed = (_id: string) => [{ _id, username: 'del_13100000001', telphone: 'del_13100000001' }]

test('a user who has missed the answer to his restoring reads at his next search that it has worked', async () => {
  const { data, methods } = retrieve as any
  const page = {
    ...data(),
    ...methods,
    telphone: '13100000001',
    check: { telphone: () => true },
    $page: { leave: vi.fn() },
  }
  vi.mocked(zuvData).mockResolvedValueOnce(closed('old')).mockResolvedValueOnce(closed('new'))
  vi.mocked(call)
    .mockRejectedValueOnce(new CloudError('该手机号已注册了新账号', 409, ['new']))
    .mockRejectedValueOnce(new CloudError('连接失败', 0))
  await page.getUser()
  await page.setUser('proof')
  expect([page.checkCardShow, page.unansweredFor]).toEqual([false, '13100000001'])
  await page.getUser()
  expect(page.checkCardShow).toBe(false)
  expect(modal).toHaveBeenLastCalledWith(expect.objectContaining({ content: '该账号已恢复' }))
})
