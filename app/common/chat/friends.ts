/** Keeps the phone's list of friends, with their newest messages, equal to the server's. */
import { isBlocked, type LogItem, type Received } from '#model/chat.ts'
import type { Doc, ZsgcResult } from '#model/request.ts'
import { emit } from '#app/kit/bus.ts'
import { call } from '#app/kit/cloud.ts'
import { askTwice } from '#app/kit/ask-twice.ts'
import { da } from '#app/common/data/da.ts'
import { dropItem, emptyLog, FRIENDS, mergeLog, noteOwnChange } from './log.ts'
import { askServer, retryNow, waitToRetry } from './retry.ts'
import { compare, setStoFriendList } from './friend-cache.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { request, zuvData } from '#app/common/request/request.ts'
import { Audio } from './sounds.ts'

const PAGE_SIZE = 500

let lastRequest: Promise<unknown> = Promise.resolve()
/** Runs one request at a time. Otherwise an older list of all friends could overwrite newer changes. */
function inTurn<Result>(next: () => Promise<Result>): Promise<Result> {
  const result = lastRequest.then(next)
  lastRequest = result.catch(() => {})
  return result
}

export async function getFriend(): Promise<true> {
  if (!(await request())) throw NOTHING_TO_TELL
  return inTurn(loadAll)
}

/** Pages that need a friend wait for this. It loads the friends if they are not there yet. */
export async function friendsLoaded(): Promise<true> {
  if (!(await request())) throw NOTHING_TO_TELL
  if (da.friendNews.state !== 'there') await receive()
  return true
}

async function loadAll(): Promise<true> {
  const { uid, friendNews } = da
  const friendsById = new Map<string, Doc>()
  let since = 0
  for (let page = 1, isLast = false; !isLast; page++) {
    const query = { tbname: FRIENDS, M_action: 'ChaXun', matchObj: { uid }, projectObj: { f_ids: 0 } }
    // a lost request is sent again soon, since new messages are fetched only after its answer
    const { data } = await askTwice(() => call<ZsgcResult>('ZSGC', { ...query, page, pageSize: PAGE_SIZE }))
    const rows = data?.data ?? []
    if (friendNews !== da.friendNews) throw NOTHING_TO_TELL
    // what changes while the other pages are loaded comes with the next news
    if (page === 1) since = Math.max(0, ...rows.map(({ up_time }) => Number(up_time) || 0))
    for (const row of rows) friendsById.set(row._id, row)
    isLast = rows.length < PAGE_SIZE
  }
  Object.assign(friendNews, { state: 'there', since })
  const onPhone = new Map((da.friendList || []).map((friend) => [friend._id, friend]))
  setFriends([...friendsById.values()].map((friend) => updateFriend(onPhone.get(friend._id), friend)))
  return true
}

let nextFetch: Promise<void> | undefined

/** Fetches new messages, and what other devices have changed. Calls that come during a fetch share the next fetch. */
export const receive = (_tag?: unknown): Promise<void> =>
  (nextFetch ??= inTurn(async () => {
    nextFetch = undefined
    const { friendNews } = da
    try {
      await fetchNews()
      failures = 0
      retryNow()
    } catch (error: any) {
      if (error.status !== 401) void fetchAgain()
      if (friendNews.state !== 'there') {
        friendNews.state = 'failed'
        emit('friendList', da.friendList)
      }
      throw error
    }
  }))

let failures = 0
let willFetchAgain = false

/** Tries again after a failure: the user would otherwise see missed messages only when the next one comes. */
async function fetchAgain() {
  if (willFetchAgain) return
  willFetchAgain = true
  failures = await waitToRetry(failures + 1)
  willFetchAgain = false
  receive().catch(() => {})
}

/**
 * The server puts new messages into the chats, and returns what has changed. If the app has just started, it then loads
 * all friends.
 */
async function fetchNews() {
  const { uid, friendNews } = da
  if (!uid) return
  for (let isMore = true, hasSounded = false; isMore;) {
    const isFirst = friendNews.state !== 'there'
    const since = isFirst ? Number.MAX_SAFE_INTEGER : friendNews.since
    const news = await askServer<Received>('receiveChat', { since })
    if (friendNews !== da.friendNews) return
    if (news.count && !hasSounded) Audio()
    hasSounded ||= news.count > 0
    isMore = news.isMore
    if (news.isTooMuch || (isFirst && !isMore)) await loadAll()
    else if (!isFirst && applyNews(news)) isMore = true
    // this device may have changed something after the server had answered
    isMore ||= friendNews.lastOwnChange > friendNews.since
    friendNews.lastOwnChange = 0
  }
}

/**
 * Tells whether this change unblocks the friend. The caller then fetches messages: until now the phone has ignored all
 * notices of messages from this friend.
 */
const unblocks = (friend: Doc, change?: Doc) => isBlocked(friend) && !isBlocked({ ...friend, ...change })

function applyNews({ friends, at }: Received): boolean {
  const { ownChanges } = da.friendNews
  da.friendNews.since = at
  for (const change of ownChanges) if (change <= at) ownChanges.delete(change)
  if (!friends.length) return false
  const changed = new Map(friends.map((friend) => [friend._id, friend]))
  const isUnblocked = (da.friendList || []).some((one) => unblocks(one, changed.get(one._id)))
  const kept = (da.friendList || []).map((friend) => {
    const news = changed.get(friend._id)
    changed.delete(friend._id)
    return news ? updateFriend(friend, news) : friend
  })
  setFriends([...kept, ...changed.values()].filter(({ uid }) => uid === da.uid))
  return isUnblocked
}

/** Changes the record on the phone in place, because open pages show it. */
function updateFriend(onPhone: Doc | undefined, friend: Doc): Doc {
  const log = friend.log && mergeLog(onPhone ?? { ...friend, log: [] }, friend.log, friend.up_time)
  return Object.assign(onPhone ?? friend, friend, log && { log })
}

function timeOfLastMessage({ log, register_date }: Doc) {
  const last: LogItem | undefined = log?.at?.(-1)
  return Number(last?.register_date ?? last?.createTime ?? register_date) || 0
}

function setFriends(friends: Doc[]) {
  const byUnread = compare('infoCount')
  da.friendList = friends.sort(
    (one, other) => byUnread(one, other) || timeOfLastMessage(other) - timeOfLastMessage(one),
  )
  setStoFriendList()
  emit('friendList', da.friendList)
}

export const sortFriends = () => setFriends(da.friendList || [])

/** The server tells all the user's devices the time of each change. The device that made the change fetches nothing. */
export function fetchChange(at: number) {
  const { ownChanges, since } = da.friendNews
  if (!ownChanges.delete(at) && at > since) receive().catch(() => {})
}

/** Removes a message or a friend that the user has deleted, here or on another device. */
export function removeHere(id: string) {
  for (const friend of da.friendList || []) {
    if (friend._id === id) emptyLog(friend)
    else dropItem(friend, id)
  }
  setFriends((da.friendList || []).filter(({ _id }) => _id !== id))
}

/** Deletes a friend with all messages, for `msg-master.vue`, which no page shows yet. */
export async function removeFriend({ _id }: Doc): Promise<boolean> {
  const datar = { tbname: FRIENDS, M_action: 'ShanChu' as const, matchObj: { _id, uid: da.uid } }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (reply) removeHere(_id)
  return Boolean(reply)
}

export async function changeFriends(matchObj: Doc, contentObj: Doc): Promise<boolean> {
  const datar = { tbname: FRIENDS, M_action: 'XiuGai' as const, matchObj: { ...matchObj, uid: da.uid }, contentObj }
  const reply = await zuvData({ datar }).catch(() => undefined)
  if (!reply) return false
  noteOwnChange(reply)
  // news that came before this answer have brought the change already, and perhaps messages that are newer
  if (da.friendNews.since >= reply.up_time) return true
  const friends = da.friendList || []
  for (const friend of friends) {
    if (matchObj._id && friend._id !== matchObj._id) continue
    if (unblocks(friend, contentObj)) receive().catch(() => {})
    Object.assign(friend, contentObj)
    if (contentObj.log || contentObj.uid) emptyLog(friend)
  }
  setFriends(friends.filter(({ uid }) => uid === da.uid))
  return true
}
