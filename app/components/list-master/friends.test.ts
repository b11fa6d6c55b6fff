/*
 * Checks the friend list against `da.friendList`, which the tests fill themselves: what it shows
 * in each load state, how pulling down and typed words change it, and which friend a tool acts on.
 * Requests and dialogs are mocked, while the tools of `friendTools.ts` are real and end in the
 * mocked `changeFriends`. `da` is shared, so a test has to set the user and his friends before it
 * shows the list.
 */
import { expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import friends from '#app/pages/tabbar/tabbar-2/data.ts'
import { changeFriends, receive } from '#app/common/chat/friends.ts'
import { friendTools } from '#app/common/chat/friendTools.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { changePressed, pressFriend, showFriends } from './friends.ts'
import { pullDownRefresh } from './loads.ts'
import { testList } from './testing.ts'

vi.mock('#app/common/chat/friends.ts', () => ({
  friendsLoaded: vi.fn(),
  changeFriends: vi.fn(),
  receive: vi.fn(async () => {}),
}))
// An empty answer means that the pressed friend is neither a contact nor a colleague yet.
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(async () => []) }))
vi.mock('#app/kit/dialogs.ts', () => ({ modal: vi.fn(async () => true), toast: vi.fn() }))

const some = (count: number) => Array.from({ length: count }, (_, at) => ({ _id: `f${at}`, nickname: `${at}号` }))

// The list waits only if a user is signed in, nothing has been loaded and the phone knows no
// friend. A page holds 10 friends, so 11 leave more to show and 10 do not.
test.each([
  ['', 0, { isLoad: 'loading', failed: false }],
  ['failed', 0, { failed: true }],
  ['there', 0, { isLoad: 'noMore', failed: false }],
  // friends whom the phone still knows are shown even if loading fails
  ['failed', 11, { isLoad: 'more', failed: false }],
  ['there', 10, { isLoad: 'noMore' }],
] as const)('what the friend list shows: load state "%s", %i friends on the phone', (state, count, expected) => {
  Object.assign(da, { uid: 'me', friendList: some(count) })
  da.friendNews.state = state
  const list = testList(friends, { opid: 'friendId' })
  showFriends(list)
  expect(list).toMatchObject(expected)
  expect(list.tbData).toHaveLength(Math.min(count, 10))
})

test('pulling the list down shows the next ten friends and loads new messages; typed words find a friend', async () => {
  Object.assign(da, { uid: 'me', friendList: some(25) })
  const list = testList(friends, { opid: 'friendId' })
  await pullDownRefresh(list)
  expect(list.tbData).toHaveLength(20)
  expect(receive).toHaveBeenCalledTimes(1)
  // Friend 24 lies behind the 20 shown rows, so the words must be looked up among all friends.
  list.typedText = '24'
  showFriends(list)
  expect(list.tbData.map(({ _id }) => _id)).toEqual(['f24'])
})

test('a tool changes the friend whom the user has pressed, also after new messages have moved his row', async () => {
  Object.assign(da, { uid: 'me', friendList: some(3) })
  const list = testList(friends, { opid: 'friendId', tool: friendTools() })
  showFriends(list)
  const [first, second] = list.tbData as [Doc, Doc]
  await pressFriend(list, first)
  // Now `f0` comes last, and the place that was pressed holds `f1`.
  da.friendList = [...some(3).slice(1), first]
  showFriends(list)
  await changePressed(list, 'delFriend')
  expect(changeFriends).toHaveBeenCalledWith({ _id: 'f0' }, expect.anything())

  // The server answers that the first friend is a contact already, but the user has pressed the second friend by then.
  // The late answer must not hide the command that makes the second friend a contact.
  vi.mocked(list.$emit).mockClear()
  let answer = (_: Doc[]) => {}
  // Only the next request is held back, which is the question about contacts that the press on the
  // first friend sends. The later requests get the empty answer at once.
  vi.mocked(rowsOf).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const late = pressFriend(list, first)
  await pressFriend(list, second)
  answer([{}])
  await late
  // Only the press on the second friend may open the tools.
  expect(list.$emit).toHaveBeenCalledTimes(1)
  expect(list.fa.tool.addGroupBook!.check).toBe(true)
})
