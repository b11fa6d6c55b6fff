/** The friend list of the messages tab: shown from memory, changed in the back end first. */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { Tool } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { setStoFriendList } from '#app/common/fun/phone.ts'
import { rowsOf, zuvData } from '#app/common/fun/request.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { navigateTo } from '#app/kit/pages.ts'
import { offer } from './list.ts'
import type { List } from './list.ts'
import { open } from './navigation.ts'

const searched = ['nickname', 'telphone', 'telphone1']

const finds = (words: string[]) => (friend: Doc) =>
  words.every((word) => searched.some((field) => String(friend[field] ?? '').includes(word)))

/** Shows as many friends as the pages so far hold; "more" adds a page. */
export function showFriends(list: List, step?: 'more') {
  const { fa } = list
  const friends = (da.friendList || []).filter(finds(list.soughtFriends.split(' ')))
  if (step && friends.length > fa.page * fa.pageSize) fa.page++
  list.tbData = friends.slice(0, fa.page * fa.pageSize)
  list.isLoad = friends.length > fa.page * fa.pageSize ? 'more' : 'noMore'
}

export function openFriend(_: List, { _id, nickname }: Doc) {
  void navigateTo(`/pages/tabbar/tabbar-2/chat/chat?back=1&indexId=${_id}&str=${encodeURIComponent(nickname)}`)
}

/** Offers what can be done about this friend. */
export async function pressFriend(list: List, friend: Doc) {
  list.selInd = list.tbData.indexOf(friend)
  const { nickname_fid, log } = friend
  const isFriend = (one: Doc) => one.nickname_fid === nickname_fid
  if (da.groupBook) offer(list, { addGroupBook: !da.groupBook.some(isFriend) })
  const staff = { tbname: 'T_staff', matchObj: { name_fid: nickname_fid, gid: da.gid }, projectObj: { _id: 1 } }
  const known = await rowsOf(staff).catch(() => undefined)
  if (!known) return
  offer(list, { addStaff: !known.length, clearInfo: Boolean(log?.length), ...offeredBy(Number(friend.state) || 0) })
  list.$emit('mainEvent', [list.selInd, 'showTool', '', ''])
}

const offeredBy = (state: number): Record<string, boolean> => ({
  follow: state === 0,
  unfollow: state > 0 && state < 4,
  blacken: state < 4,
  bleach: state >= 4,
})

const changes: Record<string, () => Doc> = {
  clearInfo: () => ({ log: [] }),
  delFriend: () => ({ uid: `del_${da.uid}` }),
  unfollow: () => ({ state: 0 }),
  follow: () => ({ state: 1 }),
  bleach: () => ({ state: 1 }),
  blacken: () => ({ state: 4 }),
}

export async function changeFriend(list: List, command: string) {
  const friend = list.tbData[list.selInd]
  const tool = Object.values(list.fa.tool as Record<string, Tool>).find((one) => one.comm === command)
  if (!friend) return
  const content =
    command === 'clearInfo' ? '清空记录不可恢复，是否继续？' : `确定要${tool?.cnName ?? ''} ${friend.nickname} 吗？`
  if (!(await modal({ title: '提示', content, cancelText: '否', confirmText: '是' }))) return
  await setFriend(list, friend, { ...changes[command]!(), up_time: now() })
}

async function setFriend(list: List, { _id }: Doc, contentObj: Doc) {
  const matchObj = { _id, uid: da.uid }
  const reply = await zuvData({
    datar: { tbname: list.fa.tbname, M_action: 'XiuGai', matchObj, contentObj },
  }).catch(() => undefined)
  if (!reply) return
  const friends = da.friendList || []
  if (contentObj.uid) da.friendList = friends.filter((friend) => friend._id !== _id)
  else Object.assign(friends.find((friend) => friend._id === _id) ?? {}, contentObj)
  showFriends(list)
  toast('操作完成', 'success')
}

export async function readAll(list: List) {
  if (!(await modal({ content: '是否全部标记为已阅？', cancelText: '否', confirmText: '是' }))) return
  for (const friend of da.friendList || []) friend.infoCount = ''
  list.$life.later(1000, () => setStoFriendList())
  const matchObj = { uid: da.uid }
  await zuvData({
    datar: { tbname: list.fa.tbname, M_action: 'XiuGai', matchObj, contentObj: { infoCount: '' } },
  }).catch(() => {})
}

/** A friend becomes a contact or a colleague: the new record starts with the name and knows the user behind it. */
export function adopt(list: List, page: string) {
  const friend = list.tbData[list.selInd]
  if (!friend) return
  da.tempData = { ...friend, tbname: list.fa.tbname }
  list.$href(`${page}?id=${da.gid}&back=1&str=${encodeURIComponent(friend.nickname)}`)
}

export function editFriend(list: List) {
  const friend = list.tbData[list.selInd]
  if (friend) open(list, `Edit?_id=${friend._id}&back=1`)
}

export function complain(list: List) {
  const friend = list.tbData[list.selInd]
  if (friend) list.$href(`/pages/tabbar/tabbar-2/complain/Edit?fkId=${friend.nickname_fid}&back=1`)
}
