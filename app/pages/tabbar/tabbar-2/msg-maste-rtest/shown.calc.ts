/** Chooses the friends who get a card in `msg-master.vue`, and the card's texts. No page shows these cards yet. */
import { previewOf } from '#model/chat.ts'
import { gettime } from '#app/common/text/dateUtil.ts'
import type { Doc } from '#model/request.ts'

export interface Kind {
  name: string
  _id: string
  checked: boolean
}

/** The user ticks which friends he sees, by their `state`. Friends of the last kind do not exist yet. */
export const kinds = (): Kind[] =>
  Object.entries({ 陌生人: '0', 我关注的: '1', 关注我的: '2', 互关的: '3', 黑名单: '4', 其它: '13' }).map(
    ([name, _id]) => ({ name, _id, checked: true }),
  )

export const isKindShown = ({ state }: Doc, ticks: Kind[]): boolean =>
  Boolean(ticks.find(({ _id }) => _id === String(Number(state) || 0))?.checked)

/** The contact details that the user himself has noted about a friend, if any. */
export const cardOf = ({ remark }: Doc): Doc | undefined =>
  Array.isArray(remark) && typeof remark[0] === 'object' ? remark[0] : undefined

export function friendLines(friend: Doc): unknown[] {
  const { telphone, city } = cardOf(friend) ?? friend
  const last = Array.isArray(friend.log) ? friend.log.at(-1) : undefined
  const latestNews = last ? `${previewOf(last)} ${gettime(last.createTime)}` : gettime(friend.up_time)
  return [telphone, city, latestNews].filter(Boolean)
}
