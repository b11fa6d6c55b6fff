/*
 * Checks two rules of the friend cache: a delayed write belongs to the user who caused it, and
 * `compare` puts the largest value first.
 */
import { expect, test, vi } from 'vitest'
import { setStorage } from '#app/kit/storage.ts'
import { da } from '#app/common/data/da.ts'
import { compare, setStoFriendList } from './friend-cache.ts'

vi.mock('#app/kit/storage.ts', () => ({
  getStorage: vi.fn(),
  setStorage: vi.fn(),
  removeStorage: vi.fn(),
  storedUnder: () => [],
}))

test('the friends of a user who has signed out are not stored as friends of the next user', () => {
  vi.useFakeTimers()
  da.uid = 'one'
  setStoFriendList()
  da.uid = 'two'
  // The delay is 2000 ms. The timer of "one" then finds "two" signed in and writes nothing.
  vi.advanceTimersByTime(2000)
  expect(setStorage).not.toHaveBeenCalled()
  da.friendList = [{ nickname: '李', log: [] }]
  setStoFriendList()
  vi.advanceTimersByTime(2000)
  expect(setStorage).toHaveBeenCalledWith('two_friendList', da.friendList)
})

test('friends with many new messages come first', () => {
  // The text "2" is compared as the number 2. The empty text and undefined both count as 0 and
  // keep their order, since sorting is stable.
  const rows = [3, '', 10, '2', undefined].map((infoCount) => ({ infoCount }))
  expect(rows.sort(compare('infoCount')).map(({ infoCount }) => infoCount)).toEqual([10, 3, '2', '', undefined])
})
