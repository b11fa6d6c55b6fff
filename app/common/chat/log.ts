/** What was said with a friend, as the phone holds it: the newest of each chat, and of the open one what was asked for. */
import type { LogItem } from '#model/chat.ts'
import type { Doc, ZsgcResult } from '#model/request.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { placeOf } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'

export const FRIENDS = 'T_friend'
const ITEMS = placeOf(FRIENDS)!.data.endless!.log!
/** So many stay of a chat that nobody looks at. */
const NEWEST = 10
const OLDER = 30

/** The friends whose chats are open. */
const open = new Set<string>()

export const openLog = ({ _id }: Doc) => void open.add(_id)

export function closeLog(friend: Doc) {
  open.delete(friend._id)
  if (friend.log) friend.log = friend.log.slice(-NEWEST)
}

/**
 * The newest items as the back end has them. In an open chat older ones stay where they lead up to them without a gap,
 * and what is still on its way stays last.
 */
export function joinLog({ _id, log }: Doc, newest: LogItem[]): LogItem[] {
  const known: LogItem[] = log || []
  const byId = new Map(known.map((item) => [item.hasBeenSentId, item]))
  const first = open.has(_id) ? known.findIndex((item) => item.hasBeenSentId === newest[0]?.hasBeenSentId) : 0
  const stored = newest.map((item) => {
    const same = byId.get(item.hasBeenSentId)
    byId.delete(item.hasBeenSentId)
    return same ? Object.assign(same, item, { anmitionPlay: same.anmitionPlay }) : item
  })
  const unsent = [...byId.values()].filter(({ sendCol }) => sendCol)
  return [...known.slice(0, Math.max(first, 0)), ...stored, ...unsent]
}

/** Puts older items before those that are there. Resolves whether these were all. */
export async function loadOlder(friend: Doc): Promise<boolean> {
  const first = (friend.log as LogItem[]).find(({ register_date }) => register_date)
  if (!first) return true
  const matchObj = { sid: friend._id, register_date: { $lt: first.register_date } }
  const older = await rowsOf({ tbname: ITEMS, matchObj, projectObj: { uid: 0, sid: 0 }, pageSize: OLDER })
  // the log may have been renewed meanwhile
  const place = (friend.log as LogItem[]).findIndex(({ hasBeenSentId }) => hasBeenSentId === first.hasBeenSentId)
  if (place === 0) friend.log = [...older.reverse(), ...friend.log]
  return older.length < OLDER
}

/** Deletes a message from the user's own chat. Resolves whether it is gone; a failure has been told. */
export async function removeItem(friend: Doc, { _id, hasBeenSentId }: LogItem): Promise<boolean> {
  if (!_id) {
    toast('消息正在发送，请稍候')
    return false
  }
  const datar = { tbname: ITEMS, M_action: 'ShanChu' as const, matchObj: { _id, uid: da.uid } }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (reply) forget(friend, hasBeenSentId)
  return Boolean(reply)
}

export function forget(friend: Doc, hasBeenSentId: string) {
  const log: LogItem[] = friend.log || []
  if (log.some((item) => item.hasBeenSentId === hasBeenSentId))
    friend.log = log.filter((item) => item.hasBeenSentId !== hasBeenSentId)
}

/** Nobody has asked for it, so a failure is not told: the count comes back with the next news. */
export async function markRead(friend: Doc) {
  if (!Number(friend.infoCount)) return
  friend.infoCount = ''
  const matchObj = { _id: friend._id, uid: da.uid }
  const datar = { tbname: FRIENDS, M_action: 'XiuGai', matchObj, contentObj: { infoCount: '' } }
  const reply = await call<ZsgcResult>('ZSGC', datar).catch(() => undefined)
  isOwnChange(reply?.data)
}

/** The back end says when it made a change: to hear of one's own is no news. */
export function isOwnChange({ up_time }: { up_time?: number } = {}) {
  if (up_time) da.friendNews.own.add(up_time)
}
