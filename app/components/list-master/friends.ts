/** The friend list of the messages tab: shown from memory, changed on the server first. */
import type { Doc } from '#model/request.ts'
import type { Tool } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { changeFriends, friendsLoaded, receive } from '#app/common/chat/friends.ts'
import { changeFriend, offeredFor } from '#app/common/chat/friendTools.ts'
import { isLike, wordsIn } from '#app/common/request/like.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { navigateTo } from '#app/kit/pages.ts'
import { showTools } from './list.ts'
import type { List } from './list.ts'
import { open } from './navigation.ts'

const searched = ['nickname', 'telphone', 'telphone1']

const finds = (words: string[]) => (friend: Doc) =>
  words.every((word) => searched.some((field) => isLike(friend[field], word)))

/** Shows the friends that the phone knows, and loads them if need be. A user who is not signed in is asked to do so. */
export function openFriends(list: List) {
  if (list.failed) da.friendNews.state = ''
  showFriends(list)
  friendsLoaded().catch(() => {})
}

/** Shows more friends, and asks the server for messages that this phone has missed. */
export async function renewFriends(list: List) {
  showFriends(list, 'more')
  await receive().catch(() => toast('加载失败！'))
}

/** Shows as many friends as the pages so far hold; "more" adds a page. */
export function showFriends(list: List, step?: 'more') {
  const { fa } = list
  const friends = (da.friendList || []).filter(finds(wordsIn(list.soughtFriends)))
  if (step && friends.length > fa.page * fa.pageSize) fa.page++
  list.tbData = friends.slice(0, fa.page * fa.pageSize)
  const { state } = da.friendNews
  const waits = da.uid !== '' && state === '' && !da.friendList.length
  list.failed = state === 'failed' && !da.friendList.length
  list.isLoad = waits ? 'loading' : friends.length > fa.page * fa.pageSize ? 'more' : 'noMore'
}

export function openFriend(_: List, { _id, nickname }: Doc) {
  void navigateTo(`/pages/tabbar/tabbar-2/chat/chat?back=1&indexId=${_id}&str=${encodeURIComponent(nickname)}`)
}

/** A long press: offers what the user can do with this friend, for example hire him. */
export async function pressFriend(list: List, friend: Doc) {
  list.pressed = friend
  const { _id, nickname_fid } = friend
  const isIn = (tbname: string, field: string) =>
    rowsOf({ tbname, matchObj: { [field]: nickname_fid, gid: da.gid }, projectObj: { _id: 1 }, pageSize: 1 })
  const known = await Promise.all([isIn('T_groupBook', 'nickname_fid'), isIn('T_staff', 'name_fid')]).catch(() => {})
  // the user may have pressed another friend meanwhile
  if (!known || list.pressed?._id !== _id) return
  const [contacts, staff] = known
  showTools(list, { addGroupBook: !contacts.length, addStaff: !staff.length, ...offeredFor(friend) })
  list.$emit('mainEvent', [list.tbData.indexOf(friend), 'showTool', '', ''])
}

export async function changePressed(list: List, command: string) {
  const friend = list.pressed
  const tool = Object.values(list.fa.tool as Record<string, Tool>).find((one) => one.comm === command)
  if (friend && tool) await changeFriend(friend, tool)
}

export async function readAll() {
  if (await modal({ content: '是否全部标记为已阅？', cancelText: '否', confirmText: '是' }))
    await changeFriends({}, { infoCount: '' })
}

/** A friend becomes a contact or a colleague: the new record starts with the name and knows the user behind it. */
export function adopt(list: List, page: string) {
  const friend = list.pressed
  if (!friend) return
  da.tempData = { ...friend, tbname: list.fa.tbname }
  const { nickname, nickname_fid } = friend
  list.$href(`${page}?id=${da.gid}&back=1&str=${encodeURIComponent(nickname)}&friend=${nickname_fid}`)
}

export function editFriend(list: List) {
  if (list.pressed) open(list, `Edit?_id=${list.pressed._id}&back=1`)
}

export function complain({ pressed, $href }: List) {
  if (pressed) $href(`/pages/tabbar/tabbar-2/complain/Edit?fkId=${pressed.nickname_fid}&back=1`)
}
