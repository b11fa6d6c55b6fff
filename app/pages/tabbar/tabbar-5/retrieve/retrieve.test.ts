/*
 * Plays through a restoration whose answer gets lost, by calling the component's methods on a
 * plain object instead of mounting it. The mocked answers are queued, so the order of the calls
 * matters.
 */
import { expect, test, vi } from 'vitest'
import { CLOSED } from '#model/sign-in.ts'
import { zuvData } from '#app/common/request/request.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { modal } from '#app/kit/dialogs.ts'
import retrieve from './retrieve.vue'

vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn() }))
// Only `call` is replaced, since the test needs the real `CloudError`.
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: vi.fn(),
  modal: vi.fn(async () => true),
  // Hands back the promise itself, so a rejection still reaches the page.
  waitFor: (work: unknown) => work,
}))
vi.mock('#app/kit/pages.ts', () => ({ redirectTo: vi.fn() }))

const foundClosed = (_id: string) => [{ _id, username: `${CLOSED}13100000001`, telphone: `${CLOSED}13100000001` }]

test('the user learns from his next search that his account is restored, if the answer of the server was lost', async () => {
  const { data, methods } = retrieve as any
  const page = {
    ...data(),
    ...methods,
    telphone: '13100000001',
    check: { telphone: () => true },
    $page: { leave: vi.fn() },
  }
  // two accounts have this phone number: when the server restores the old account, it closes the new one
  vi.mocked(zuvData).mockResolvedValueOnce(foundClosed('old')).mockResolvedValueOnce(foundClosed('new'))
  // The first rejection names `new` as the account in the way; the second, with status 0, stands
  // for the lost answer.
  vi.mocked(call)
    .mockRejectedValueOnce(new CloudError('该手机号已注册了新账号', 409, ['new']))
    .mockRejectedValueOnce(new CloudError('连接失败', 0))
  await page.getUser()
  await page.setUser('proof')
  // The outcome is unknown here, so the page keeps the number to judge the next search by.
  expect([page.checkCardShow, page.maybeRestoredNumber]).toEqual([false, '13100000001'])
  await page.getUser()
  expect(page.checkCardShow).toBe(false)
  expect(modal).toHaveBeenLastCalledWith(expect.objectContaining({ content: '该账号已恢复' }))
})
