/** What a user can do with a friend, for example block him. A command that is not in `changes` opens a form. */
import { BLOCKED } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import type { Tool } from '#app/words/tools.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { da } from '#app/common/data/da.ts'
import { changeFriends } from './friends.ts'

const tool = (comm: string, cnName: string, offered = true): Tool => ({
  comm,
  img: `${comm}.png`,
  cnName,
  check: offered,
})

export const friendTools = () => ({
  addGroupBook: tool('addGroupBook', '添加为集团联系人'),
  addStaff: tool('addStaff', '添加为员工'),
  edit: tool('editFriend', '修改备注'),
  ...chatTools(),
})

export const chatTools = () => ({
  clearInfo: tool('clearInfo', '清空记录', false),
  follow: tool('follow', '关注'),
  unfollow: tool('unfollow', '取消关注'),
  delFriend: tool('delFriend', '删除好友'),
  blacken: tool('blacken', '拉黑', false),
  bleach: tool('bleach', '解黑', false),
  complain: tool('complain', '投诉'),
})

export function offeredCommands({ state, log }: Doc): Record<string, boolean> {
  const stateNumber = Number(state) || 0
  const isBlocked = stateNumber >= BLOCKED
  return {
    clearInfo: Boolean(log?.length),
    follow: stateNumber === 0 || isBlocked,
    unfollow: stateNumber !== 0,
    blacken: !isBlocked,
    bleach: isBlocked,
  }
}

const changes: Record<string, () => Doc> = {
  clearInfo: () => ({ log: [] }),
  delFriend: () => ({ uid: `del_${da.uid}` }),
  unfollow: () => ({ state: 0 }),
  follow: () => ({ state: 1 }),
  bleach: () => ({ state: 1 }),
  blacken: () => ({ state: BLOCKED }),
}

/** Asks the user whether he is sure. Returns true if he agrees and the server makes the change. */
export async function changeFriend({ _id, nickname }: Doc, { comm, cnName }: Tool): Promise<boolean> {
  const content = comm === 'clearInfo' ? '清空记录不可恢复，是否继续？' : `确定要${cnName} ${nickname} 吗？`
  const loses = { clearInfo: nickname, delFriend: true as const }[comm]
  if (!(await modal({ title: '提示', content, cancelText: '否', confirmText: '是', loses }))) return false
  if (!(await changeFriends({ _id }, changes[comm]!()))) return false
  toast('操作完成', 'success')
  return true
}
