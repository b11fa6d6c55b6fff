/** The messages of each chat on this phone: the newest ones, and in an open chat the older ones that were loaded. */
import type { LogItem } from '#model/chat.ts'
import type { Doc, ZsgcResult } from '#model/request.ts'
import { once } from '#app/kit/bus.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { placeOf } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { addUnsent, dropUnsent, unsentItems } from './unsent.ts'

export const FRIENDS = 'T_friend'
/** The table of all messages. A friend's record holds only the newest. */
const ITEMS = placeOf(FRIENDS)!.data.endless!.log!
const MESSAGES_KEPT = 10
const OLDER_AT_ONCE = 30

const openChats = new Set<string>()

export const openLog = ({ _id }: Doc) => void openChats.add(_id)

export function closeLog(friend: Doc) {
  openChats.delete(friend._id)
  if (friend.log) friend.log = mergeLog(friend, withoutUnsent(friend).slice(-MESSAGES_KEPT))
}

function withoutUnsent(friend: Doc): LogItem[] {
  const waiting = new Set(unsentItems(friend).map(({ hasBeenSentId }) => hasBeenSentId))
  return (friend.log || []).filter(({ hasBeenSentId }: LogItem) => !waiting.has(hasBeenSentId))
}

/**
 * Returns the messages that a chat now has. `newest` are the last ones that the server had at `time`.
 * An open chat also keeps older ones, unless some are missing in between.
 */
export function mergeLog(friend: Doc, newest: LogItem[], time = Infinity): LogItem[] {
  // a message seems unsent when the phone has missed the server's answer to it
  for (const { hasBeenSentId } of newest) dropUnsent(hasBeenSentId)
  const onPhone = withoutUnsent(friend)
  const byId = new Map(onPhone.map((item) => [item.hasBeenSentId, item]))
  const firstPlace = onPhone.findIndex(({ hasBeenSentId }) => hasBeenSentId === newest[0]?.hasBeenSentId)
  // the phone has all messages until `up_time`, but may lack some that the friend sent later
  const noneMissing = Math.floor(newest[0]?.register_date ?? 0) <= Number(friend.up_time)
  const olderCount = openChats.has(friend._id) && noneMissing ? Math.max(firstPlace, 0) : 0
  const stored = newest.map((item) => {
    const same = byId.get(item.hasBeenSentId)
    byId.delete(item.hasBeenSentId)
    return same ? Object.assign(same, item, { anmitionPlay: same.anmitionPlay, fault: '' }) : item
  })
  const isOther = ({ hasBeenSentId }: LogItem) => byId.has(hasBeenSentId)
  const older = onPhone.slice(0, olderCount).filter(isOther)
  const later = onPhone.slice(olderCount).filter((item) => isOther(item) && Math.floor(item.register_date ?? 0) > time)
  return [...older, ...stored, ...later, ...unsentItems(friend)]
}

/** Puts a sent message at its place. `follows`: the time of the message before it in the server's log of the chat. */
export function insertSent(friend: Doc, item: LogItem, follows?: number) {
  // another device deleted the message before the answer came here
  if (!item.register_date) return dropItem(friend, item.hasBeenSentId)
  const onPhone = withoutUnsent(friend)
  const otherItems = onPhone.filter(({ hasBeenSentId }) => hasBeenSentId !== item.hasBeenSentId)
  const time = ({ register_date = Infinity }: LogItem) => register_date
  const last = otherItems.at(-1)?.register_date ?? 0
  // the server has no message between the phone's last one and this one, so the phone has all up to this one
  if (follows === last && Math.floor(last) <= Number(friend.up_time)) friend.up_time = item.register_date
  const stored = [...otherItems, item].sort((one, other) => time(one) - time(other))
  const wasFirst = onPhone[0]?.hasBeenSentId === item.hasBeenSentId
  // the message belongs among older ones that this phone has not loaded
  if (stored[0] === item && !wasFirst && otherItems.length) stored.shift()
  friend.log = [...stored, ...unsentItems(friend)]
}

/** Empties the chat on this phone. Messages that could not be sent go, too; those that are being sent stay. */
export function emptyLog(friend: Doc) {
  for (const { fault, hasBeenSentId } of unsentItems(friend)) if (fault) dropUnsent(hasBeenSentId)
  friend.log = unsentItems(friend)
}

/** The friend's record as the phone stores it: without the unsent messages, since each of them is stored by itself. */
export const friendToKeep = (friend: Doc): Doc => ({ ...friend, log: withoutUnsent(friend).slice(-MESSAGES_KEPT) })

export function friendFromPhone(friend: Doc): Doc {
  // an earlier version stored unsent messages with the friend
  for (const item of (friend.log || []) as LogItem[]) if (item.sendCol) addUnsent(friend, item)
  return { ...friend, log: mergeLog({ ...friend, log: [] }, withoutUnsent(friend)) }
}

/** Loads messages from before the first one that the chat shows. Returns whether the chat is then complete. */
export async function loadOlder(friend: Doc, isWanted = () => true): Promise<boolean> {
  const first = (friend.log as LogItem[]).find(({ register_date }) => register_date)
  if (!first) return true
  const matchObj = { sid: friend._id, register_date: { $lt: first.register_date } }
  const older = await rowsOf({ tbname: ITEMS, matchObj, projectObj: { uid: 0, sid: 0 }, pageSize: OLDER_AT_ONCE })
  // Many new messages may have replaced the ones that the chat showed. With `older` in front of the new ones, the chat
  // would have a gap.
  if (!isWanted() || friend.log[0]?.hasBeenSentId !== first.hasBeenSentId) return false
  // the chat may show one of the older messages already, as unsent, because the server's answer to it got lost
  for (const { hasBeenSentId } of older) dropItem(friend, hasBeenSentId)
  friend.log = [...older.reverse(), ...friend.log]
  return older.length < OLDER_AT_ONCE
}

/** Deletes a message for the user; his friend keeps it. */
export async function removeItem(friend: Doc, { _id, hasBeenSentId, fault }: LogItem): Promise<boolean> {
  if (!_id) {
    if (fault) dropItem(friend, hasBeenSentId)
    else toast('消息正在发送，请稍候')
    return Boolean(fault)
  }
  const datar = { tbname: ITEMS, M_action: 'ShanChu' as const, matchObj: { _id, uid: da.uid } }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (reply) dropItem(friend, hasBeenSentId)
  return Boolean(reply)
}

export function dropItem(friend: Doc, hasBeenSentId: string) {
  dropUnsent(hasBeenSentId)
  const log: LogItem[] = friend.log || []
  if (log.some((item) => item.hasBeenSentId === hasBeenSentId))
    friend.log = log.filter((item) => item.hasBeenSentId !== hasBeenSentId)
}

/** Tells the server that the user has read the chat, now or as soon as the server can be reached. */
export async function markRead(friend: Doc) {
  const { _id, infoCount, up_time } = friend
  if (!Number(infoCount)) return
  friend.infoCount = ''
  const { friendNews } = da
  // The server clears the count only if it still equals the phone's. Messages that the phone lacks stay unread.
  const chatAsRead = { _id, uid: da.uid, infoCount }
  const tell = async (matchObj: Doc) => {
    const datar = { tbname: FRIENDS, M_action: 'XiuGai', matchObj, contentObj: { infoCount: '' } }
    const reply = await call<ZsgcResult>('ZSGC', datar).catch(() => void once('serverIsBack', again))
    if (friendNews !== da.friendNews) return
    noteOwnChange(reply?.data)
    // news that the server gave before this change may have brought the count back
    if (reply && friend.up_time === up_time) friend.infoCount = ''
  }
  // The repeated request leaves newer messages unread. Even if the count is the same again, `up_time` is later.
  const again = () => void (friendNews === da.friendNews && tell({ ...chatAsRead, up_time: { $lte: up_time } }))
  await tell(chatAsRead)
}

/** Notes the time of a change by this phone: when the server reports that change, the phone fetches nothing. */
export function noteOwnChange({ up_time }: { up_time?: number } = {}) {
  if (!up_time) return
  da.friendNews.ownChanges.add(up_time)
  da.friendNews.lastOwnChange = Math.max(da.friendNews.lastOwnChange, up_time)
}
