/*
 * Tests the sign-in check, the data requests and the page changes against a fake phone, server and
 * clock. `phone.token` is what the phone has stored, `owner` the user whom the server names when
 * asked about the sign-in, and `answer` the reply to `ZSGC`, the call that carries data.
 * `beforeEach` puts these and the listed fields of `da` back, since the tests change them freely.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { now, turnClock } from '#model/clock.ts'
import type { Datar } from '#model/request.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { navigateTo, redirectTo, restart, topPage } from '#app/kit/pages.ts'
import { da } from '#app/common/data/da.ts'
import { href, request, rowsOf, zuvData } from './request.ts'

/**
 * The mock factories run before the imports, so the object they read has to exist that early. As
 * an object it also lets a test change the token later.
 */
const phone = vi.hoisted(() => ({ token: 'first' }))
vi.mock('#app/kit/storage.ts', () => ({ getStorage: () => phone.token }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(), TOKEN_KEY: '' }))
vi.mock('#app/kit/pages.ts', () => ({
  whenNothingLoads: (work: () => unknown) => work(),
  navigateTo: vi.fn(),
  redirectTo: vi.fn(),
  restart: vi.fn(),
  switchTab: vi.fn(),
  topPage: vi.fn(),
}))

const LIST = 'pages/tabbar/tabbar-5/group/List'
let owner: string | undefined
let answer: unknown

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  Object.assign(da, { uid: '', resTime: 0, share: false })
  Object.assign(phone, { token: 'first' })
  owner = 'anna'
  answer = { code: 200, data: {} }
  // The `&` in the id would start another parameter if the return address were not encoded.
  vi.mocked(topPage).mockReturnValue({ route: LIST, options: { id: 'a&b' } } as any)
  vi.mocked(call).mockImplementation(async (name) => {
    if (name === 'ZSGC') return answer
    return owner ? { code: 0, userInfo: { _id: owner } } : { code: 1 }
  })
})
afterEach(() => {
  turnClock()
  vi.useRealTimers()
})

const calls = () => vi.mocked(call).mock.calls.map(([name]) => name)
/**
 * `zuvData` writes the state of loading into the envelope it gets, so the envelope is kept and its
 * `isLoad` returned beside the result.
 */
const ask = (datar: Partial<Datar>, list?: []) => {
  const envelope = { datar: { tbname: 'T_x', ...datar } as Datar, isLoad: 'loading' as const, ...(list && { list }) }
  return zuvData(envelope).then((result) => [result, envelope.isLoad])
}
const rows = [{ _id: '1' }]

// With a list, `ChaXun` brings the rows themselves, or `false` for none, and sets `isLoad`.
// Without a list, or for another action, the data comes whole and `isLoad` stays as it was. The
// code may also arrive as text.
test.each([
  ['rows', 'ChaXun', true, { code: 200, data: { data: rows } }, rows, 'more'],
  ['no rows', 'ChaXun', true, { code: 200, data: { data: [] } }, false, 'noMore'],
  ['the rows of a reply that also reports an error', 'ChaXun', true, { code: 500, data: { data: rows } }, rows, 'more'],
  ['all data if no list is given', 'ChaXun', false, { code: '200', data: { data: rows } }, { data: rows }, 'loading'],
  ['a count, also with a list', 'ChaXunCount', true, { code: 200, data: { total: 3 } }, { total: 3 }, 'loading'],
  ['nothing for a delete that found nothing', 'ShanChu', true, { code: 200 }, undefined, 'loading'],
])('a request brings %s', async (_, M_action, list, reply, result, isLoad) => {
  answer = reply
  expect(await ask({ M_action: M_action as any, matchObj: { _id: '1' } }, list ? [] : undefined)).toEqual([
    result,
    isLoad,
  ])
})

test('a lost request that may be repeated is sent again, and the user reads nothing of it', async () => {
  // The sign-in is checked beforehand, so that the lost answer queued below meets the data request
  // and not the check.
  await request()
  answer = { code: 200, data: { data: rows } }
  const lost = new Promise((_, reject) => setTimeout(reject, 60_000, new Error('连接超时')))
  vi.mocked(call).mockReturnValueOnce(lost)
  const found = rowsOf({ tbname: 'T_x' }, { again: true })
  // The first request stays open for 60 seconds, so rows that are there after 6 must come from a
  // second one.
  await vi.advanceTimersByTimeAsync(6_000)
  expect(await found).toEqual(rows)
  // Now the first request fails too, and its late failure must not reach the user.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(toast).not.toHaveBeenCalled()
})

test('the app asks at most every five minutes whether the user is still signed in, and at once after a new sign-in', async () => {
  await ask({ M_action: 'ChaXun' })
  // 299 seconds are just under the limit of 300, so the second request goes out without a new
  // check. One more second reaches the limit.
  turnClock(now() + 299_000)
  await ask({ M_action: 'ChaXun' })
  expect(calls()).toEqual(['user-center', 'ZSGC', 'ZSGC'])
  turnClock(now() + 1000)
  await request()
  expect(calls().at(-1)).toBe('user-center')
  // the user signs in again in another window, which gives the phone another token
  phone.token = 'second'
  // The clock has not moved since the last check; the changed token alone causes this one.
  await request()
  expect(calls().slice(-2)).toEqual(['user-center', 'user-center'])
  phone.token = 'third'
  owner = 'bert'
  // The new token belongs to another user than before, so the request is refused and the app
  // restarts.
  expect(await request()).toBe(false)
  expect(restart).toHaveBeenCalledOnce()
})

test('many requests without a sign-in open one sign-in page, and after it the user returns to the page where he was', async () => {
  owner = undefined
  const asked = await Promise.allSettled([ask({ M_action: 'ChaXun' }), ask({ M_action: 'ChaXun' })])
  expect(asked).toEqual(Array(2).fill({ status: 'rejected', reason: false }))
  await vi.advanceTimersByTimeAsync(2000)
  expect(vi.mocked(redirectTo).mock.calls).toEqual([
    [`/pages/tabbar/tabbar-5/login/login?backurl=${encodeURIComponent(`/${LIST}?id=a%26b`)}`],
  ])
  expect(calls()).not.toContain('ZSGC')

  // a user whose sign-in has ended keeps his page with all that he has typed: the sign-in page opens over it
  da.uid = 'anna'
  await request()
  await vi.advanceTimersByTimeAsync(2000)
  expect(navigateTo).toHaveBeenCalledOnce()
  // This is still the one call from the first half of the test.
  expect(redirectTo).toHaveBeenCalledOnce()
})

test('a user who is not signed in has to sign in first, except for pages such as the privacy policy', () => {
  phone.token = ''
  // Nothing is awaited, so `href` has to decide by the stored token alone, before any answer could
  // come.
  for (const page of ['privacy/privacy', 'address/List']) void href(`/pages/tabbar/tabbar-5/${page}?back=1&id=`)
  expect(vi.mocked(navigateTo).mock.calls).toEqual([['/pages/tabbar/tabbar-5/privacy/privacy?back=1&id=']])
  expect(redirectTo).toHaveBeenCalledExactlyOnceWith(expect.stringMatching('login.*address'))
})

test('a user without a network is not asked to sign in', async () => {
  // A failed call says nothing about the sign-in, unlike an answer with `code: 1`, so it must not
  // lead to the sign-in page.
  vi.mocked(call).mockRejectedValue(new Error())
  expect(await request()).toBe(false)
  await vi.advanceTimersByTimeAsync(2000)
  expect(toast).toHaveBeenCalledExactlyOnceWith('连接失败，请检查网络！')
  expect(redirectTo).not.toHaveBeenCalled()
})

test('a lost request about the sign-in is soon sent again', async () => {
  vi.mocked(call).mockImplementationOnce(() => new Promise(() => {}))
  const asked = request()
  await vi.advanceTimersByTimeAsync(10_000)
  // The race makes a check that never ends fail the comparison instead of blocking the test.
  expect(await Promise.race([asked, 'still waiting'])).toBe(true)
  expect(calls()).toEqual(['user-center', 'user-center'])
})

test('an empty filter deletes nothing, and a user does not get what the last user asked for', async () => {
  // An empty text and `undefined` do not count as conditions. The delete is refused after the
  // sign-in check and before `ZSGC`.
  await expect(ask({ M_action: 'ShanChu', matchObj: { _id: '', gid: undefined } })).rejects.toBe(false)
  expect(calls()).toEqual(['user-center'])
  const asked = ask({ M_action: 'ChaXun' })
  // Lets the request get under way, so that the user changes while it is running.
  await Promise.resolve()
  da.uid = 'bert'
  await expect(asked).rejects.toBe(false)
})
