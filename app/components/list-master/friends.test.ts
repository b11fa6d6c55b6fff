import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import friends from '#app/pages/tabbar/tabbar-2/data.ts'
import { showFriends } from './friends.ts'
import { listOver } from './testing.ts'

vi.mock('#app/common/fun/friends.ts', () => ({ friendsLoaded: vi.fn() }))

const some = (count: number) => Array.from({ length: count }, (_, at) => ({ _id: `f${at}`, nickname: `${at}号` }))

test.each([
  ['', 0, { isLoad: 'loading', failed: false }],
  ['failed', 0, { failed: true }],
  ['there', 0, { isLoad: 'noMore', failed: false }],
  // those that the phone still knows are shown whatever becomes of the load
  ['failed', 11, { isLoad: 'more', failed: false }],
  ['there', 10, { isLoad: 'noMore' }],
] as const)('the first load "%s" with %i friends', (state, count, expected) => {
  Object.assign(da, { uid: 'me', friendList: some(count) })
  da.friendNews.state = state
  const list = listOver(friends, { opid: 'friendId' })
  showFriends(list)
  expect(list).toMatchObject(expected)
  expect(list.tbData).toHaveLength(Math.min(count, 10))
})

test('typed words find friends, and pulling down shows more of them', () => {
  Object.assign(da, { uid: 'me', friendList: some(25) })
  const list = listOver(friends, { opid: 'friendId' })
  showFriends(list, 'more')
  expect(list.tbData).toHaveLength(20)
  list.soughtFriends = '24'
  showFriends(list)
  expect(list.tbData.map(({ _id }) => _id)).toEqual(['f24'])
})
