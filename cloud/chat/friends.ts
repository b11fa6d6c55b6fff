/** Friends are people and companies that a user has added, and people who wrote to him. `nickname_fid` is their id. */
import type { Doc, Filter, ZsgcData } from '#model/request.ts'
import { FRIENDS } from '#cloud/account/phone-numbers.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'
import { find, merge, Refusal, type Database } from '#cloud/store/index.ts'
import { appendItems, deleteItems, endlessFields } from './items.ts'
import { lockChats, notifyDevices, notifyOfDeletion } from './changes.ts'

const FOLLOWED = 1
const MOST_AT_ONCE = 500

const logFields = endlessFields(FRIENDS)

export const addFriends: Writer = async (write, writeAsUsual) => {
  const { datar } = write
  const sentFriends = [datar.contentObj].flat() as Doc[]
  if (sentFriends.length > MOST_AT_ONCE) throw new Refusal(`一次最多添加${MOST_AT_ONCE}位好友`, 413)
  return inTurn(write, async (at) => {
    const { db, me } = write
    const friends = await friendsAmong(db, me.uid, sentFriends.map((one) => one?.nickname_fid).filter(Boolean))
    // a friend without an account has no id: the server can't tell whether the user has him already, and adds him
    const contacts = sentFriends.map((one, place) => one?.nickname_fid || place)
    const newFriends = new Map<unknown, Doc>()
    for (const [place, one] of sentFriends.entries())
      if (!friends.has(contacts[place])) newFriends.set(contacts[place], one)
    await followAgain(db, friends, sentFriends, at)
    const newIds = await storeFriends(write, [...newFriends.values()], at, writeAsUsual)
    const idOf = new Map([...newFriends.keys()].map((contact, place) => [contact, newIds[place]!]))
    const ids = contacts.map((contact) => friends.get(contact)?._id ?? idOf.get(contact)!)
    return Array.isArray(datar.contentObj) ? { ids } : { id: ids[0] }
  })
}

/** Follows people who are already in the user's list, for example because they have written to him. */
async function followAgain(db: Database, friends: Map<unknown, Doc>, sentFriends: Doc[], at: number) {
  const followed = sentFriends.filter((one) => friends.has(one?.nickname_fid) && Number(one.state) === FOLLOWED)
  await merge(
    db,
    FRIENDS,
    followed.map(({ nickname_fid, state }) => ({ _id: friends.get(nickname_fid)!._id, state, up_time: at })),
  )
}

async function storeFriends(
  write: Write,
  friends: Doc[],
  at: number,
  writeAsUsual: (write: Write) => Promise<ZsgcData>,
) {
  const { db, me, datar } = write
  const emptied = Object.fromEntries(logFields.map(([field]) => [field, []]))
  const contentObj = friends.map((friend) => ({ ...friend, ...emptied, up_time: at }))
  const ids = (await writeAsUsual({ ...write, datar: { ...datar, contentObj } })).ids!
  for (const [field, items] of logFields)
    for (const [place, friend] of friends.entries()) {
      const messages = itemsIn(friend[field])
      if (messages.length) await appendItems(db, items, { uid: me.uid, sid: ids[place]! }, at, messages)
    }
  return ids
}

/**
 * Renames or blocks a friend, or empties the chat log. Phones may also send the log with its messages: these are not
 * stored, since they may be outdated.
 */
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
    const remainingIds = new Set(
      (await find(write.db, FRIENDS, withIdsOf(friends), { fields: ['_id'] })).map(({ _id }) => _id),
    )
    const deletedFriends = friends.filter(({ _id }) => !remainingIds.has(_id))
    for (const [, items] of logFields) if (deletedFriends.length) await deleteItems(write.db, items, deletedFriends)
    await notifyOfDeletion(
      write.db,
      write.me.uid,
      deletedFriends.map(({ _id }) => _id),
    )
    return answer
  })

/** Deletes messages from the user's own log, on all his devices. His friends keep theirs. */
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
  await notifyDevices(db, me.uid, at)
  return answer
}

const itemsIn = (value: unknown): Doc[] =>
  [value].flat().filter((one): one is Doc => typeof one === 'object' && one !== null)

const withIdsOf = (friends: Doc[]): Filter => ({ _id: { $in: friends.map(({ _id }) => _id) } })

const friendsInRequest = ({ db, me, datar }: Write) =>
  find(db, FRIENDS, { $and: [datar.matchObj ?? {}, { uid: me.uid }] }, { fields: ['_id'] })

/** Only these fields are needed of a friend who has sent a message: his whole record may be long. */
const FIELDS_OF_SENDERS = ['_id', 'nickname_fid', 'nickname', 'state', 'infoCount', 'images']

export async function friendsAmong(db: Database, uid: string, contacts: unknown[]): Promise<Map<string, Doc>> {
  const found = contacts.length
    ? await find(db, FRIENDS, { uid, nickname_fid: { $in: contacts } }, { fields: FIELDS_OF_SENDERS })
    : []
  return new Map(found.map((friend) => [friend.nickname_fid, friend]))
}
