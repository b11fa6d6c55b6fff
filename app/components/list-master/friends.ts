/** The list of the messages tab shows the friends in `da.friendList`. Pulled down, it also fetches new messages. */
import type { Doc } from '#model/request.ts'
import type { Tool } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { changeFriends, friendsLoaded, receive } from '#app/common/chat/friends.ts'
import { changeFriend, offeredCommands } from '#app/common/chat/friendTools.ts'
import { isLike, wordsIn } from '#app/common/request/search-text.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { navigateTo } from '#app/kit/pages.ts'
import { showTools } from './list.ts'
import type { List } from './list.ts'
import { openSiblingPage } from './navigation.ts'

const searchedFields = ['nickname', 'telphone', 'telphone1']

/**
 * Each word must occur in some field, but not all in the same one: one word may fit the nickname
 * and another the phone number. Without any words, `every` is true and all friends are found.
 */
const finds = (words: string[]) => (friend: Doc) =>
  words.every((word) => searchedFields.some((field) => isLike(friend[field], word)))

export function loadFriends(list: List) {
  // The failure has to be cleared before the friends are shown, otherwise `showFriends` would
  // report it again instead of the new attempt.
  if (list.failed) da.friendNews.state = ''
  showFriends(list)
  // The list doesn't wait for this: it has already shown the friends that the phone knows.
  friendsLoaded().catch(() => {})
}

export async function pullFriendsDown(list: List) {
  // The next friends come from memory, so they appear before the request for new messages is
  // answered, and also if it fails.
  showMoreFriends(list)
  await receive().catch(() => toast('加载失败！'))
}

const foundIn = ({ typedText }: List) => (da.friendList || []).filter(finds(wordsIn(typedText)))

export function showMoreFriends(list: List) {
  const { fa } = list
  // The page grows only while friends are left. With 25 friends and 10 on a page, it goes from 1
  // to 3 and stays there, since 25 is not above 30.
  if (foundIn(list).length > fa.page * fa.pageSize) fa.page++
  showFriends(list)
}

export function showFriends(list: List) {
  const { fa } = list
  const friends = foundIn(list)
  list.tbData = friends.slice(0, fa.page * fa.pageSize)
  const { state } = da.friendNews
  // This looks at all friends and not at those found: a search without a hit must end in `noMore`,
  // not in endless loading. The same holds for `failed` below, which is set only when there is no
  // friend to show.
  const isWaiting = da.uid !== '' && state === '' && !da.friendList.length
  list.failed = state === 'failed' && !da.friendList.length
  list.isLoad = isWaiting ? 'loading' : friends.length > fa.page * fa.pageSize ? 'more' : 'noMore'
}

export function openFriend(_: List, { _id, nickname }: Doc) {
  void navigateTo(`/pages/tabbar/tabbar-2/chat/chat?back=1&indexId=${_id}&str=${encodeURIComponent(nickname)}`)
}

/** After a long press on a friend: offers what the user can do with him, for example hire him. */
export async function pressFriend(list: List, friend: Doc) {
  // Set before the requests, because the answers are compared with it below and the commands of
  // the tools read it later.
  list.pressedFriend = friend
  const { _id, nickname_fid } = friend
  // One row with nothing but its id is enough, as only its existence counts.
  const isIn = (tbname: string, field: string) =>
    rowsOf({ tbname, matchObj: { [field]: nickname_fid, gid: da.gid }, projectObj: { _id: 1 }, pageSize: 1 })
  // If either request fails, `found` is undefined and no tools are offered.
  const found = await Promise.all([isIn('T_groupBook', 'nickname_fid'), isIn('T_staff', 'name_fid')]).catch(() => {})
  // meanwhile the user may have pressed another friend
  if (!found || list.pressedFriend?._id !== _id) return
  const [contacts, staff] = found
  // The commands offered for the friend are spread last, so they win over the two answers if a
  // name occurs in both.
  showTools(list, { addGroupBook: !contacts.length, addStaff: !staff.length, ...offeredCommands(friend) })
  // The place is looked up only now, since the rows may have moved during the requests.
  list.$emit('mainEvent', [list.tbData.indexOf(friend), 'showTool', '', ''])
}

export async function changePressed(list: List, command: string) {
  const friend = list.pressedFriend
  // The command is compared with `comm` of the tools, not with their keys in `fa.tool`.
  const tool = Object.values(list.fa.tool as Record<string, Tool>).find((one) => one.comm === command)
  if (friend && tool) await changeFriend(friend, tool)
}

export async function readAll() {
  if (await modal({ content: '是否全部标记为已阅？', cancelText: '否', confirmText: '是' }))
    await changeFriends({}, { infoCount: '' })
}

/** Opens the form for a new contact or colleague, filled in with the name and the account of the friend. */
export function addFromFriend(list: List, page: string) {
  const friend = list.pressedFriend
  if (!friend) return
  // `tbname` comes after the copied fields, so the table of this list replaces one that the friend
  // may carry. The data must be in place before the form opens.
  da.tempData = { ...friend, tbname: list.fa.tbname }
  const { nickname, nickname_fid } = friend
  list.$href(`${page}?id=${da.gid}&back=1&str=${encodeURIComponent(nickname)}&friend=${nickname_fid}`)
}

export function editFriend(list: List) {
  if (list.pressedFriend) openSiblingPage(list, `Edit?_id=${list.pressedFriend._id}&back=1`)
}

export function complain({ pressedFriend, $href }: List) {
  // A complaint names the account of the friend, not the `_id` of his entry in the list.
  if (pressedFriend) $href(`/pages/tabbar/tabbar-2/complain/Edit?fkId=${pressedFriend.nickname_fid}&back=1`)
}
