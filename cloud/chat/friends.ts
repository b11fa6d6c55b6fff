/**
 * Somebody's friends: one record for each, whoever adds it and how often. All that changes them takes its turn, so that
 * his devices can follow.
 */
import type { Doc, Filter, ZsgcData } from '#model/request.ts'
import { FRIENDS } from '#cloud/account/phone-numbers.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'
import { find, merge, Refusal, type Database } from '#cloud/store/index.ts'
import { append, empty, endlessOf } from './items.ts'
import { takeTurn, tellDevices, tellGone } from './turn.ts'

const FOLLOWED = 1
/** So many a list shows at once. */
const MOST = 500

const lists = endlessOf(FRIENDS)

export const addFriends: Writer = async (write, ordinarily) => {
  const { datar } = write
  const asked = [datar.contentObj].flat() as Doc[]
  if (asked.length > MOST) throw new Refusal(`一次最多添加${MOST}位好友`, 413)
  return inTurn(write, async (at) => {
    const { db, me } = write
    const known = await friendsWith(db, me.uid, asked.map((one) => one?.nickname_fid).filter(Boolean))
    // somebody without an account is another one each time
    const contacts = asked.map((one, place) => one?.nickname_fid || place)
    const fresh = new Map<unknown, Doc>()
    for (const [place, one] of asked.entries()) if (!known.has(contacts[place])) fresh.set(contacts[place], one)
    await followAgain(db, known, asked, at)
    const added = await add(write, [...fresh.values()], at, ordinarily)
    const idOf = new Map([...fresh.keys()].map((contact, place) => [contact, added[place]!]))
    const ids = contacts.map((contact) => known.get(contact)?._id ?? idOf.get(contact)!)
    return Array.isArray(datar.contentObj) ? { ids } : { id: ids[0] }
  })
}

/** Somebody who has written first is in the list already. */
async function followAgain(db: Database, known: Map<unknown, Doc>, asked: Doc[], at: number) {
  const followed = asked.filter((one) => known.has(one?.nickname_fid) && Number(one.state) === FOLLOWED)
  await merge(
    db,
    FRIENDS,
    followed.map(({ nickname_fid, state }) => ({ _id: known.get(nickname_fid)!._id, state, up_time: at })),
  )
}

async function add(write: Write, friends: Doc[], at: number, ordinarily: (write: Write) => Promise<ZsgcData>) {
  const { db, me, datar } = write
  const emptied = Object.fromEntries(lists.map(([field]) => [field, []]))
  const contentObj = friends.map((friend) => ({ ...friend, ...emptied, up_time: at }))
  const ids = (await ordinarily({ ...write, datar: { ...datar, contentObj } })).ids!
  for (const [field, items] of lists)
    for (const [place, friend] of friends.entries()) {
      const said = itemsIn(friend[field])
      if (said.length) await append(db, items, { uid: me.uid, sid: ids[place]! }, at, said)
    }
  return ids
}

/** A list can be emptied, and grows by sending and receiving alone; one that comes with a form is as old as the form. */
export const changeFriends: Writer = async (write, ordinarily) => {
  const { db, datar } = write
  const { nickname_fid: _fixed, $push, ...content } = (datar.contentObj ?? {}) as Doc
  const pushed = { ...$push }
  return inTurn(write, async (at) => {
    for (const [field, items] of lists) {
      if (Array.isArray(content[field]) && !content[field].length) await empty(db, items, await ownIn(write))
      delete content[field]
      delete pushed[field]
    }
    const contentObj = { ...content, ...(Object.keys(pushed).length && { $push: pushed }), up_time: at }
    return { ...(await ordinarily({ ...write, datar: { ...datar, contentObj } })), up_time: at }
  })
}

/** What was said goes with the friend. */
export const removeFriends: Writer = (write, ordinarily) =>
  inTurn(write, async () => {
    const friends = await ownIn(write)
    const answer = await ordinarily(write)
    const left = new Set((await find(write.db, FRIENDS, among(friends), { fields: ['_id'] })).map(({ _id }) => _id))
    const gone = friends.filter(({ _id }) => !left.has(_id))
    for (const [, items] of lists) if (gone.length) await empty(write.db, items, gone)
    await tellGone(
      write.db,
      write.me.uid,
      gone.map(({ _id }) => _id),
    )
    return answer
  })

/** A message that somebody deletes leaves his own chat, on all his devices. */
export const removeItems: Writer = (write, ordinarily) =>
  inTurn(write, async (at) => {
    const { db, me, datar } = write
    const mine = { $and: [datar.matchObj ?? {}, { uid: me.uid }] }
    const items = await find(db, datar.tbname, mine, { fields: ['sid', 'hasBeenSentId'] })
    const answer = await ordinarily(write)
    const sids = new Set(items.map(({ sid }) => sid))
    await merge(
      db,
      FRIENDS,
      [...sids].map((_id) => ({ _id, up_time: at })),
    )
    await tellGone(
      db,
      me.uid,
      items.map(({ hasBeenSentId }) => hasBeenSentId),
    )
    return answer
  })

async function inTurn({ db, me }: Write, work: (at: number) => Promise<ZsgcData>) {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const at = await takeTurn(db, me.uid)
  const answer = await work(at)
  await tellDevices(db, me.uid, at)
  return answer
}

const itemsIn = (value: unknown): Doc[] =>
  [value].flat().filter((one): one is Doc => typeof one === 'object' && one !== null)

const among = (friends: Doc[]): Filter => ({ _id: { $in: friends.map(({ _id }) => _id) } })

/** By their ids alone. */
const ownIn = ({ db, me, datar }: Write) =>
  find(db, FRIENDS, { $and: [datar.matchObj ?? {}, { uid: me.uid }] }, { fields: ['_id'] })

/** What taking a message needs to know of its sender: the rest of his record may be long. */
const KNOWN = ['_id', 'nickname_fid', 'nickname', 'state', 'infoCount', 'images']

/** By the contact's id. */
export async function friendsWith(db: Database, uid: string, contacts: unknown[]): Promise<Map<string, Doc>> {
  const found = contacts.length
    ? await find(db, FRIENDS, { uid, nickname_fid: { $in: contacts } }, { fields: KNOWN })
    : []
  return new Map(found.map((friend) => [friend.nickname_fid, friend]))
}
