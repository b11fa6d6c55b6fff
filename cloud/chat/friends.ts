/** A user's friends are people whom he has added, or who have written to him. `nickname_fid` is their user id. */
import type { Doc, Filter, ZsgcData } from '#model/request.ts'
import { FRIENDS } from '#cloud/account/phone-numbers.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'
import { find, merge, Refusal, type Database } from '#cloud/store/index.ts'
import { appendItems, deleteItems, endlessFields } from './items.ts'
import { lockChats, notifyOfChange, notifyOfDeletion } from './changes.ts'

const FOLLOWED = 1
const MOST_AT_ONCE = 500

const logFields = endlessFields(FRIENDS)

export const addFriends: Writer = async (write, writeAsUsual) => {
  const { datar } = write
  const asked = [datar.contentObj].flat() as Doc[]
  if (asked.length > MOST_AT_ONCE) throw new Refusal(`一次最多添加${MOST_AT_ONCE}位好友`, 413)
  return inTurn(write, async (at) => {
    const { db, me } = write
    const friends = await friendsAmong(db, me.uid, asked.map((one) => one?.nickname_fid).filter(Boolean))
    // a friend without an account has no id: each one is a new friend
    const contacts = asked.map((one, place) => one?.nickname_fid || place)
    const fresh = new Map<unknown, Doc>()
    for (const [place, one] of asked.entries()) if (!friends.has(contacts[place])) fresh.set(contacts[place], one)
    await followAgain(db, friends, asked, at)
    const added = await add(write, [...fresh.values()], at, writeAsUsual)
    const idOf = new Map([...fresh.keys()].map((contact, place) => [contact, added[place]!]))
    const ids = contacts.map((contact) => friends.get(contact)?._id ?? idOf.get(contact)!)
    return Array.isArray(datar.contentObj) ? { ids } : { id: ids[0] }
  })
}

/** A person who has written to the user before is in his list already. */
async function followAgain(db: Database, friends: Map<unknown, Doc>, asked: Doc[], at: number) {
  const followed = asked.filter((one) => friends.has(one?.nickname_fid) && Number(one.state) === FOLLOWED)
  await merge(
    db,
    FRIENDS,
    followed.map(({ nickname_fid, state }) => ({ _id: friends.get(nickname_fid)!._id, state, up_time: at })),
  )
}

async function add(write: Write, friends: Doc[], at: number, writeAsUsual: (write: Write) => Promise<ZsgcData>) {
  const { db, me, datar } = write
  const emptied = Object.fromEntries(logFields.map(([field]) => [field, []]))
  const contentObj = friends.map((friend) => ({ ...friend, ...emptied, up_time: at }))
  const ids = (await writeAsUsual({ ...write, datar: { ...datar, contentObj } })).ids!
  for (const [field, items] of logFields)
    for (const [place, friend] of friends.entries()) {
      const said = itemsIn(friend[field])
      if (said.length) await appendItems(db, items, { uid: me.uid, sid: ids[place]! }, at, said)
    }
  return ids
}

/** A change can empty a friend's chat log, and no more: messages may have come since the form was opened. */
export const changeFriends: Writer = async (write, writeAsUsual) => {
  const { db, datar } = write
  const { nickname_fid: _stays, $push, ...content } = (datar.contentObj ?? {}) as Doc
  const pushed = { ...$push }
  return inTurn(write, async (at) => {
    for (const [field, items] of logFields) {
      if (Array.isArray(content[field]) && !content[field].length)
        await deleteItems(db, items, await friendsInRequest(write))
      delete content[field]
      delete pushed[field]
    }
    const contentObj = { ...content, ...(Object.keys(pushed).length && { $push: pushed }), up_time: at }
    return { ...(await writeAsUsual({ ...write, datar: { ...datar, contentObj } })), up_time: at }
  })
}

export const removeFriends: Writer = (write, writeAsUsual) =>
  inTurn(write, async () => {
    const friends = await friendsInRequest(write)
    const answer = await writeAsUsual(write)
    const left = new Set((await find(write.db, FRIENDS, among(friends), { fields: ['_id'] })).map(({ _id }) => _id))
    const gone = friends.filter(({ _id }) => !left.has(_id))
    for (const [, items] of logFields) if (gone.length) await deleteItems(write.db, items, gone)
    await notifyOfDeletion(
      write.db,
      write.me.uid,
      gone.map(({ _id }) => _id),
    )
    return answer
  })

/** A message that a user deletes leaves his own log, on all his devices. */
export const removeMessages: Writer = (write, writeAsUsual) =>
  inTurn(write, async (at) => {
    const { db, me, datar } = write
    const mine = { $and: [datar.matchObj ?? {}, { uid: me.uid }] }
    const items = await find(db, datar.tbname, mine, { fields: ['sid', 'hasBeenSentId'] })
    const answer = await writeAsUsual(write)
    const sids = new Set(items.map(({ sid }) => sid))
    await merge(
      db,
      FRIENDS,
      [...sids].map((_id) => ({ _id, up_time: at })),
    )
    await notifyOfDeletion(
      db,
      me.uid,
      items.map(({ hasBeenSentId }) => hasBeenSentId),
    )
    return answer
  })

async function inTurn({ db, me }: Write, work: (at: number) => Promise<ZsgcData>) {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const at = await lockChats(db, me.uid)
  const answer = await work(at)
  await notifyOfChange(db, me.uid, at)
  return answer
}

const itemsIn = (value: unknown): Doc[] =>
  [value].flat().filter((one): one is Doc => typeof one === 'object' && one !== null)

const among = (friends: Doc[]): Filter => ({ _id: { $in: friends.map(({ _id }) => _id) } })

const friendsInRequest = ({ db, me, datar }: Write) =>
  find(db, FRIENDS, { $and: [datar.matchObj ?? {}, { uid: me.uid }] }, { fields: ['_id'] })

/** What `receive.ts` reads of the friend who has sent a message: his whole record may be long. */
const KNOWN = ['_id', 'nickname_fid', 'nickname', 'state', 'infoCount', 'images']

export async function friendsAmong(db: Database, uid: string, contacts: unknown[]): Promise<Map<string, Doc>> {
  const found = contacts.length
    ? await find(db, FRIENDS, { uid, nickname_fid: { $in: contacts } }, { fields: KNOWN })
    : []
  return new Map(found.map((friend) => [friend.nickname_fid, friend]))
}
