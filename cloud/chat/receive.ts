/** When a phone asks for messages, the server copies new ones into the user's chat logs. `news.ts` then sends them. */
import { placeOf } from '#app/tables.ts'
import { isBlocked, isMessage, TEXT, type LogItem } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { UNNAMED } from '#model/sign-in.ts'
import { FRIENDS } from '#cloud/account/phone-numbers.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { viewsOf } from '#cloud/access/index.ts'
import { find, insert, merge, read, sql, type Database } from '#cloud/store/index.ts'
import { friendsAmong } from './friends.ts'
import { appendItems } from './items.ts'
import { LOG, MESSAGES, waitingFor } from './send.ts'
import { lockChats } from './changes.ts'

const MOST_MESSAGES = 200
/** Characters of one batch. A message that is longer than this comes alone. */
const LONGEST_BATCH = 500_000

interface Delivered {
  at: number
  count: number
  isMore: boolean
}

export async function hasWaitingMessages(db: Database, uid: string): Promise<boolean> {
  const [{ waits }] = await db.query<{ waits: boolean }>(sql`select exists (select ${waitingFor(uid)}) as waits`)
  return waits
}

export async function deliverMessages(tx: Database, me: Caller): Promise<Delivered> {
  const { uid } = me
  const at = await lockChats(tx, uid)
  const { messages, isMore } = await oldestWaiting(tx, uid)
  const chats = new Map<string, Doc[]>()
  for (const message of messages) {
    // a print order is for the user's terminal, and belongs to no chat
    if (message.order || !message.sendUsid) continue
    chats.set(message.sendUsid, [...(chats.get(message.sendUsid) ?? []), message])
  }
  const friends = await friendsAmong(tx, uid, [...chats.keys()])
  const names = await chosenNames(tx, [...friends.values()])
  const changedFriends: Doc[] = []
  let count = 0
  for (const [sender, sentMessages] of chats) {
    const friend = friends.get(sender) ?? (await addStranger(tx, me, sender, at))
    if (!friend || isBlocked(friend)) continue
    const items = sentMessages.map((message) => logItemOf(message, friend))
    // the log is sorted by time: each message gets a later time than those before it
    await appendItems(tx, LOG, { uid, sid: friend._id }, at + count / 1000, items)
    const infoCount = (Number(friend.infoCount) || 0) + items.length
    changedFriends.push({ _id: friend._id, ...names.get(sender), infoCount, up_time: at })
    count += items.length
  }
  await merge(tx, FRIENDS, changedFriends)
  await merge(
    tx,
    MESSAGES,
    messages.map(({ _id }) => ({ _id, receipTime: at })),
  )
  return { at, count, isMore }
}

/** Finds names for friends who had none when they were added to the user's list, and have chosen one by now. */
async function chosenNames(tx: Database, friends: Doc[]): Promise<Map<string, { nickname: string }>> {
  const unnamedIds = friends.filter(({ nickname }) => nickname === UNNAMED).map(({ nickname_fid }) => nickname_fid)
  const people = unnamedIds.length
    ? await find(tx, ACCOUNTS, { _id: { $in: unnamedIds } }, { fields: ['_id', 'nickname'] })
    : []
  return new Map(people.filter((one) => one.nickname).map(({ _id, nickname }) => [_id, { nickname }]))
}

async function oldestWaiting(tx: Database, uid: string): Promise<{ messages: Doc[]; isMore: boolean }> {
  const found = await tx.query<{ doc: Doc; total: number }>(sql`
    select doc, total from (
      select doc, register_date, _id, count(*) over () as total,
        row_number() over oldest as place, sum(length(doc::text)) over oldest as length
      from (select doc, register_date, _id ${waitingFor(uid)} order by register_date, _id limit ${MOST_MESSAGES}::int) as waiting
      window oldest as (order by register_date, _id)) as message
    where place = 1 or length <= ${LONGEST_BATCH}::int order by register_date, _id`)
  const total = found[0]?.total ?? 0
  return { messages: found.map(({ doc }) => doc), isMore: total === MOST_MESSAGES || total > found.length }
}

/** A message that only claims to be a picture is shown as a text. */
const typeOf = ({ content, contentType }: Doc) => (isMessage(contentType, String(content)) ? contentType : TEXT)

const logItemOf = (message: Doc, friend: Doc): LogItem => ({
  hasBeenSentId: message._id,
  content: String(message.content ?? ''),
  images: friend.images,
  nickname_fid: friend.nickname_fid,
  isItMe: false,
  sendUsid: message.sendUsid,
  createTime: Number(message.sendTime) || 0,
  contentType: typeOf(message),
  anmitionPlay: false,
  contentDuration: message.contentDuration,
})

/** Adds an unknown sender, a person or a company, to the user's friends. People (`check: true`) are looked up first. */
async function addStranger(tx: Database, me: Caller, sender: string, at: number): Promise<Doc | undefined> {
  const sources = placeOf(FRIENDS)!.data.searchTbnames!
  for (const { zuvEvt } of [...sources].sort((one, other) => Number(other.check) - Number(one.check))) {
    const datar = { ...zuvEvt.datar, matchObj: { ...zuvEvt.datar.matchObj, _id: sender }, pageSize: 1 }
    const [found] = (await read(tx, datar, viewsOf(tx, me, datar))).data ?? []
    if (!found) continue
    const { _id: _, ...person } = found
    const friend = { ...person, uid: me.uid, register_date: at, up_time: at }
    const { ids } = await insert(tx, FRIENDS, [friend])
    return { ...friend, _id: ids[0], nickname_fid: sender }
  }
  return undefined
}
