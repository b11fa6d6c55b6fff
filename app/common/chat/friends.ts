/** The user's friends, with the newest that was said: loaded at the start, and kept in step with his other devices. */
import { isBlocked, type LogItem, type Received } from '#model/chat.ts'
import type { Doc, ZsgcResult } from '#model/request.ts'
import { emit } from '#app/kit/bus.ts'
import { call } from '#app/kit/cloud.ts'
import { twice } from '#app/kit/twice.ts'
import { da } from '#app/common/data/da.ts'
import { emptyLog, forget, FRIENDS, isOwnChange, joinLog } from './log.ts'
import { ask, hurry, rest } from './patience.ts'
import { compare, setStoFriendList } from './kept.ts'
import { request, zuvData } from '#app/common/request/request.ts'
import { Audio } from './sounds.ts'

const PAGE = 500

let work: Promise<unknown> = Promise.resolve()
/** One after the other: a load replaces the list that news are added to. */
function inTurn<Result>(next: () => Promise<Result>): Promise<Result> {
  const result = work.then(next)
  work = result.catch(() => {})
  return result
}

/** Loads all friends anew. */
export async function getFriend(): Promise<true> {
  if (!(await request())) throw false
  return inTurn(load)
}

/** Resolves once they are there. */
export async function friendsLoaded(): Promise<true> {
  if (!(await request())) throw false
  if (da.friendNews.state !== 'there') await receive()
  return true
}

async function load(): Promise<true> {
  const { uid, friendNews } = da
  const found = new Map<string, Doc>()
  for (let page = 1, isLast = false; !isLast; page++) {
    const query = { tbname: FRIENDS, M_action: 'ChaXun', matchObj: { uid }, projectObj: { f_ids: 0 } }
    // news wait for it, so it must not get lost unnoticed
    const { data } = await twice(() => call<ZsgcResult>('ZSGC', { ...query, page, pageSize: PAGE }))
    const rows = data?.data ?? []
    if (friendNews !== da.friendNews) throw false
    // what changes while the other pages are on their way is asked for afterwards
    if (page === 1) friendNews.since = Math.max(0, ...rows.map(({ up_time }) => Number(up_time) || 0))
    for (const row of rows) found.set(row._id, row)
    isLast = rows.length < PAGE
  }
  friendNews.state = 'there'
  const known = new Map((da.friendList || []).map((friend) => [friend._id, friend]))
  show([...found.values()].map((friend) => renewed(known.get(friend._id), friend)))
  return true
}

let next: Promise<void> | undefined

/** Takes the messages that wait for the user, and learns what has changed. Who asks meanwhile waits for one look more. */
export const receive = (_tag?: unknown): Promise<void> =>
  (next ??= inTurn(async () => {
    next = undefined
    const { friendNews } = da
    try {
      await look()
      failed = 0
      hurry()
    } catch (error: any) {
      if (error.status !== 401) void lookAgain()
      if (friendNews.state !== 'there') {
        friendNews.state = 'failed'
        emit('friendList', da.friendList)
      }
      throw error
    }
  }))

let failed = 0
let isToLookAgain = false

/** Nobody else may write for hours: what waits now must not wait for the next word. */
async function lookAgain() {
  if (isToLookAgain) return
  isToLookAgain = true
  failed = await rest(failed + 1)
  isToLookAgain = false
  receive().catch(() => {})
}

/** The first time all friends come, with what has waited for them: so the list need not change its order at once. */
async function look() {
  const { uid, friendNews } = da
  if (!uid) return
  for (let isMore = true, isHeard = false; isMore;) {
    const isFirst = friendNews.state !== 'there'
    const since = isFirst ? Number.MAX_SAFE_INTEGER : friendNews.since
    const news = await ask<Received>('receiveChat', { since })
    if (friendNews !== da.friendNews) return
    if (news.count && !isHeard) Audio()
    isHeard ||= news.count > 0
    isMore = news.isMore
    if (news.isTooMuch || (isFirst && !isMore)) await load()
    else if (!isFirst && learn(news)) isMore = true
    // what was done here since this was asked for is not in the answer
    isMore ||= friendNews.done > friendNews.since
    friendNews.done = 0
  }
}

/** Whether by a change somebody is blocked no more: what he has written since then was not heeded here. */
const frees = (friend: Doc, change?: Doc) => isBlocked(friend) && !isBlocked({ ...friend, ...change })

/** Answers whether that has happened to anybody. */
function learn({ friends, at }: Received): boolean {
  const { own } = da.friendNews
  da.friendNews.since = at
  for (const change of own) if (change <= at) own.delete(change)
  if (!friends.length) return false
  const changed = new Map(friends.map((friend) => [friend._id, friend]))
  const isFreed = (da.friendList || []).some((one) => frees(one, changed.get(one._id)))
  const kept = (da.friendList || []).map((friend) => {
    const news = changed.get(friend._id)
    changed.delete(friend._id)
    return news ? renewed(friend, news) : friend
  })
  show([...kept, ...changed.values()].filter(({ uid }) => uid === da.uid))
  return isFreed
}

/** Whoever looks at a friend goes on seeing it. */
function renewed(known: Doc | undefined, friend: Doc): Doc {
  const log = friend.log && joinLog(known ?? { ...friend, log: [] }, friend.log, friend.up_time)
  return Object.assign(known ?? friend, friend, log && { log })
}

/** A message that still waits has no place among the others yet. */
function lastTime({ log, register_date }: Doc) {
  const last: LogItem | undefined = log?.at?.(-1)
  return Number(last?.register_date ?? last?.createTime ?? register_date) || 0
}

/** Those with the most unread messages first, then those with whom somebody has spoken last. */
function show(friends: Doc[]) {
  const byUnread = compare('infoCount')
  da.friendList = friends.sort((one, other) => byUnread(one, other) || lastTime(other) - lastTime(one))
  setStoFriendList()
  emit('friendList', da.friendList)
}

/** Whom the user has just written to he finds at once. */
export const putInOrder = () => show(da.friendList || [])

/** Another device of the user has changed something, or this one. */
export function heardOfChange(at: number) {
  const { own, since } = da.friendNews
  if (!own.delete(at) && at > since) receive().catch(() => {})
}

/** Another device has deleted a message or a friend. */
export function heardOfRemoval(id: string) {
  for (const friend of da.friendList || []) {
    if (friend._id === id) emptyLog(friend)
    else forget(friend, id)
  }
  show((da.friendList || []).filter(({ _id }) => _id !== id))
}

/** Deletes the friend with all that was said. Resolves whether he is gone; a failure has been told. */
export async function removeFriend({ _id }: Doc): Promise<boolean> {
  const datar = { tbname: FRIENDS, M_action: 'ShanChu' as const, matchObj: { _id, uid: da.uid } }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (reply) heardOfRemoval(_id)
  return Boolean(reply)
}

/** Changes friends on the back end, and here once that is done. Resolves whether it was; a failure has been told. */
export async function changeFriends(matchObj: Doc, contentObj: Doc): Promise<boolean> {
  const datar = { tbname: FRIENDS, M_action: 'XiuGai' as const, matchObj: { ...matchObj, uid: da.uid }, contentObj }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (!reply) return false
  isOwnChange(reply)
  const friends = da.friendList || []
  for (const friend of friends) {
    if (matchObj._id && friend._id !== matchObj._id) continue
    if (frees(friend, contentObj)) receive().catch(() => {})
    Object.assign(friend, contentObj)
    if (contentObj.log || contentObj.uid) emptyLog(friend)
  }
  show(friends.filter(({ uid }) => uid === da.uid))
  return true
}
