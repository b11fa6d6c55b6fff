/** What was said with a friend, as the phone holds it: the newest of each chat, and of the open one what was asked for. */
import type { LogItem } from '#model/chat.ts'
import type { Doc, ZsgcResult } from '#model/request.ts'
import { once } from '#app/kit/bus.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { placeOf } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { addUnsent, dropUnsent, waitingIn } from './unsent.ts'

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
  if (friend.log) friend.log = joinLog(friend, storedIn(friend).slice(-NEWEST))
}

/** What the back end has, without what still waits on the phone. */
function storedIn(friend: Doc): LogItem[] {
  const waiting = new Set(waitingIn(friend).map(({ hasBeenSentId }) => hasBeenSentId))
  return (friend.log || []).filter(({ hasBeenSentId }: LogItem) => !waiting.has(hasBeenSentId))
}

/**
 * The newest items as the back end has them. In an open chat older ones stay where they lead up to them without a gap.
 * What has been stored since that answer was given follows them, and last what is still on its way.
 */
export function joinLog(friend: Doc, newest: LogItem[], answered = Infinity): LogItem[] {
  // what seemed lost may have arrived all the same
  for (const { hasBeenSentId } of newest) dropUnsent(hasBeenSentId)
  const known = storedIn(friend)
  const byId = new Map(known.map((item) => [item.hasBeenSentId, item]))
  const place = known.findIndex(({ hasBeenSentId }) => hasBeenSentId === newest[0]?.hasBeenSentId)
  // before what was sent from here since then others may have written, too
  const leadsUp = Math.floor(newest[0]?.register_date ?? 0) <= Number(friend.up_time)
  const begins = open.has(friend._id) && leadsUp ? Math.max(place, 0) : 0
  const stored = newest.map((item) => {
    const same = byId.get(item.hasBeenSentId)
    byId.delete(item.hasBeenSentId)
    return same ? Object.assign(same, item, { anmitionPlay: same.anmitionPlay, fault: '' }) : item
  })
  const isOther = ({ hasBeenSentId }: LogItem) => byId.has(hasBeenSentId)
  const isLater = ({ register_date = 0 }: LogItem) => Math.floor(register_date) > answered
  const [older, others] = [known.slice(0, begins).filter(isOther), known.slice(begins).filter(isOther)]
  return [...older, ...stored, ...others.filter(isLater), ...waitingIn(friend)]
}

/** A message that has been stored takes the place that it has on all devices; there it `follows` what was stored then. */
export function putStored(friend: Doc, item: LogItem, follows?: number) {
  // another device has deleted it before its answer came
  if (!item.register_date) return forget(friend, item.hasBeenSentId)
  const known = storedIn(friend)
  const others = known.filter(({ hasBeenSentId }) => hasBeenSentId !== item.hasBeenSentId)
  const time = ({ register_date = Infinity }: LogItem) => register_date
  const last = others.at(-1)?.register_date ?? 0
  // nobody has written in between, or emptied the chat elsewhere: what is here leads up to it
  if (follows === last && Math.floor(last) <= Number(friend.up_time)) friend.up_time = item.register_date
  const stored = [...others, item].sort((one, other) => time(one) - time(other))
  // before the others there is more that is not here: it comes with that, unless news have brought it already
  if (stored[0] === item && known[0] === others[0] && others.length) stored.shift()
  friend.log = [...stored, ...waitingIn(friend)]
}

/** What could not be sent goes with the chat; what is on its way is not stopped. */
export function emptyLog(friend: Doc) {
  for (const { fault, hasBeenSentId } of waitingIn(friend)) if (fault) dropUnsent(hasBeenSentId)
  friend.log = waitingIn(friend)
}

/** What the phone keeps of a friend. Unsent messages it keeps by themselves, which earlier versions did not. */
export const keptOf = (friend: Doc): Doc => ({ ...friend, log: storedIn(friend).slice(-NEWEST) })

export function recalled(friend: Doc): Doc {
  for (const item of (friend.log || []) as LogItem[]) if (item.sendCol) addUnsent(friend, item)
  return { ...friend, log: joinLog({ ...friend, log: [] }, storedIn(friend)) }
}

/** Puts older items before those that are there. Resolves whether these were all that there are. */
export async function loadOlder(friend: Doc, isWanted = () => true): Promise<boolean> {
  const first = (friend.log as LogItem[]).find(({ register_date }) => register_date)
  if (!first) return true
  const matchObj = { sid: friend._id, register_date: { $lt: first.register_date } }
  const older = await rowsOf({ tbname: ITEMS, matchObj, projectObj: { uid: 0, sid: 0 }, pageSize: OLDER })
  // so much may have come meanwhile that the log begins later
  if (!isWanted() || friend.log[0]?.hasBeenSentId !== first.hasBeenSentId) return false
  // what seemed lost may be among them
  for (const { hasBeenSentId } of older) forget(friend, hasBeenSentId)
  friend.log = [...older.reverse(), ...friend.log]
  return older.length < OLDER
}

/** Deletes a message from the user's own chat. Resolves whether it is gone; a failure has been told. */
export async function removeItem(friend: Doc, { _id, hasBeenSentId, fault }: LogItem): Promise<boolean> {
  if (!_id) {
    if (fault) forget(friend, hasBeenSentId)
    else toast('消息正在发送，请稍候')
    return Boolean(fault)
  }
  const datar = { tbname: ITEMS, M_action: 'ShanChu' as const, matchObj: { _id, uid: da.uid } }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (reply) forget(friend, hasBeenSentId)
  return Boolean(reply)
}

export function forget(friend: Doc, hasBeenSentId: string) {
  dropUnsent(hasBeenSentId)
  const log: LogItem[] = friend.log || []
  if (log.some((item) => item.hasBeenSentId === hasBeenSentId))
    friend.log = log.filter((item) => item.hasBeenSentId !== hasBeenSentId)
}

/** Nobody has asked for it, so a failure is not told: it is done when the back end is there again. */
export async function markRead(friend: Doc) {
  const { _id, infoCount, up_time } = friend
  if (!Number(infoCount)) return
  friend.infoCount = ''
  const { friendNews } = da
  // what another device has taken since then is not read yet
  const seen = { _id, uid: da.uid, infoCount }
  const tell = async (matchObj: Doc) => {
    const datar = { tbname: FRIENDS, M_action: 'XiuGai', matchObj, contentObj: { infoCount: '' } }
    const reply = await call<ZsgcResult>('ZSGC', datar).catch(() => void once('inReach', again))
    if (friendNews !== da.friendNews) return
    isOwnChange(reply?.data)
    // an answer that was given before may have brought the count back
    if (reply && friend.up_time === up_time) friend.infoCount = ''
  }
  // the first try may have arrived all the same, and as many words have come since
  const again = () => void (friendNews === da.friendNews && tell({ ...seen, up_time: { $lte: up_time } }))
  await tell(seen)
}

/** The back end says when it made a change: to hear of one's own is no news. */
export function isOwnChange({ up_time }: { up_time?: number } = {}) {
  if (!up_time) return
  da.friendNews.own.add(up_time)
  da.friendNews.done = Math.max(da.friendNews.done, up_time)
}
