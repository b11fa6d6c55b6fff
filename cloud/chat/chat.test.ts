/*
 * Plays out chats between users through the server's own functions, and looks at the records of
 * both sides afterwards. Each user has a friend record of his own for the other, with his own log.
 * `say` puts a message into the sender's log at once, while the receiver's log gets it when his
 * device calls `receive`. Some tests write straight into the database to set up what would take
 * too many requests. One server serves all tests, so each makes new users.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { BLOCKED, kinds, type LogItem, type Received, type Sent } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { UNNAMED } from '#model/sign-in.ts'
import { find, insert, update } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

type World = Awaited<ReturnType<typeof testServer>>
type Person = Awaited<ReturnType<World['person']>>

let world: World
beforeAll(async () => {
  world = await testServer()
})

/**
 * Numbers the pairs, so that users of different tests have different names: a1 and b1, then a2 and
 * b2.
 */
let pairs = 0
async function twoFriends(): Promise<[Person, Person]> {
  const both = [await world.person(`a${++pairs}`), await world.person(`b${pairs}`)] as [Person, Person]
  await follow(both[0], both[1])
  await follow(both[1], both[0])
  return both
}

const row = ({ uid }: Person, state: unknown = 1) => ({ nickname_fid: uid, nickname: uid, state, log: [] })
const follow = (who: Person, whom: Person) => who.ask('T_friend', 'TianJia', { contentObj: [row(whom)] })

/**
 * A refusal becomes an error whose text begins with the status, such as "409 …", so tests can look
 * for the number alone.
 */
async function call<Answer>(who: Person, name: string, payload: object): Promise<Answer> {
  const { status, body } = await world.post(name, payload, who.token)
  if (status !== 200) throw new Error(`${status} ${body.msg}`)
  return body as Answer
}

let ids = 0
/**
 * By default each message gets a new id and a time one millisecond later. With a fixed id the
 * counter stands still, so a second call repeats the same request exactly. `more` comes last and
 * can therefore replace any of these fields with a faulty value.
 */
const say = (who: Person, whom: Person, content: string, hasBeenSentId = `send${++ids}`, more: Doc = {}) => {
  const item = { hasBeenSentId, content, contentType: 1, createTime: 1700000000000 + ids, ...more }
  return call<Sent>(who, 'sendChat', { receiver: whom.uid, item })
}

/** Asks for messages like the app: again and again until none is left. */
async function receive(who: Person, since = 0): Promise<Received> {
  // Each round asks with the same `since`, and the result is the answer of the last round: its
  // `count` leaves out what earlier rounds brought.
  const news = await call<Received>(who, 'receiveChat', { since })
  return news.isMore ? receive(who, since) : news
}

/**
 * The record that `who` keeps of `whom`, in a list. The other direction is a different record.
 */
const friendOf = async (who: Person, whom: Person) =>
  (await who.ask('T_friend', 'ChaXun', { matchObj: { uid: who.uid, nickname_fid: whom.uid } })).data!
/**
 * Shows a log as short texts, with "> " before the messages that the owner of the log wrote
 * himself.
 */
const log = async (who: Person, whom: Person) =>
  (await friendOf(who, whom))[0]!.log.map(({ content, isItMe }: LogItem) => (isItMe ? '> ' : '') + content)

test('a user who writes to a closed account hears that it is closed, until its owner is back', async () => {
  const [anna, ben] = await twoFriends()
  // A time in `writeOff_date` closes the account, and an empty text opens it again.
  const close = (writeOff_date: unknown) => update(world.db, 'uni-id-users', { _id: ben.uid }, { writeOff_date })
  await close(1700000000000)
  await expect(say(anna, ben, '在吗')).rejects.toThrow('409 对方账号已注销，消息无法送达')
  expect(await log(anna, ben)).toEqual([])
  await close('')
  await say(anna, ben, '回来啦')
  expect(await log(anna, ben)).toEqual(['> 回来啦'])
})

test('a message stands once in both logs, in the order of the chat, however often the phone sends it', async () => {
  const [anna, ben] = await twoFriends()
  await say(anna, ben, '一', 'send-a')
  await say(anna, ben, '一', 'send-a')
  await say(anna, ben, '二')
  // Two devices of one user fetch at the same moment. Whichever gets the messages, the counts must
  // add up to 2: a message handed to both would make the sum larger.
  const news = await Promise.all([receive(ben), receive(ben)])
  expect(news.reduce((sum, { count }) => sum + count, 0)).toBe(2)
  expect(await log(ben, anna)).toEqual(['一', '二'])
  expect((await friendOf(ben, anna))[0]).toMatchObject({ infoCount: 2 })
  await say(ben, anna, '三')
  await receive(anna)
  expect(await log(anna, ben)).toEqual(['> 一', '> 二', '三'])
  expect(await log(ben, anna)).toEqual(['一', '二', '> 三'])
})

test('a phone that sends a message learns which one stands before it in the log', async () => {
  const [anna, ben] = await twoFriends()
  // Zero means that no message stands before this one.
  expect(await say(anna, ben, '一')).toMatchObject({ follows: 0 })
  await say(ben, anna, '二')
  const { at } = await receive(anna)
  const sent = await say(anna, ben, '三')
  // Ben's message came in at `at`, so the third message follows that one and not Anna's own first.
  // A phone that knows a different predecessor can tell that it has missed something.
  expect(sent).toMatchObject({ follows: at })
  expect(await say(anna, ben, '四')).toMatchObject({ follows: sent.at })
})

test('messages that arrive while a user reads a chat stay unread', async () => {
  const [anna, ben] = await twoFriends()
  for (const text of ['一', '二']) await say(ben, anna, text)
  await receive(anna)
  const [{ _id, up_time }] = (await friendOf(anna, ben)) as [Doc]
  // Marks the chat as read on condition that the record still has the unread number and the time
  // that the phone knows. If a message has come in meanwhile, the condition fails and nothing is
  // updated.
  const read = (infoCount: number, known = up_time) => {
    const matchObj = { _id, uid: anna.uid, infoCount, up_time: { $lte: known } }
    return anna.ask('T_friend', 'XiuGai', { matchObj, contentObj: { infoCount: '' } })
  }
  // Two messages are unread. A phone that knows of one, or of an earlier time, changes nothing;
  // the third call fits on both counts and clears the number.
  expect(await read(1)).toMatchObject({ updated: 0 })
  expect(await read(2, up_time - 1)).toMatchObject({ updated: 0 })
  expect(await read(2)).toMatchObject({ updated: 1 })
})

test('a message of any kind, such as a picture, arrives as the same kind', async () => {
  const [anna, ben] = await twoFriends()
  const types = Object.keys(kinds).map(Number)
  // `undefined` makes `say` choose a new id for each. With one id for all, the later messages
  // would count as repeats of the first.
  for (const contentType of types) await say(anna, ben, '/files/a', undefined, { contentType })
  await receive(ben)
  const [{ log: items }] = (await friendOf(ben, anna)) as [Doc]
  expect(items.map((item: LogItem) => item.contentType)).toEqual(types)
})

test('a user’s phone learns what he has meanwhile done on his computer', async () => {
  const [anna, ben] = await twoFriends()
  const { at } = await receive(anna)
  // Nothing has changed since `at`, so no friend is sent again.
  expect((await receive(anna, at)).friends).toEqual([])
  await say(anna, ben, '从电脑')
  const news = await receive(anna, at)
  expect(news.friends).toMatchObject([{ nickname_fid: ben.uid, log: [{ content: '从电脑', isItMe: true }] }])
  const { _id } = news.friends[0]!
  // Putting `del_` before the owner's id takes the friend off her list. Her other devices get just
  // the record's id and this new owner, without the log, and know what to remove.
  await anna.ask('T_friend', 'XiuGai', { matchObj: { _id, uid: anna.uid }, contentObj: { uid: `del_${anna.uid}` } })
  expect((await receive(anna, news.at)).friends).toEqual([{ _id, uid: `del_${anna.uid}` }])
  await expect(say(anna, ben, '还在吗')).rejects.toThrow('409')
})

test('a device that has missed changes in many chats is told to load them all', async () => {
  const anna = await world.person('back from holiday')
  const { at } = await receive(anna)
  const changed = (up_time: number) => ({ uid: anna.uid, nickname_fid: `somebody ${up_time}`, up_time, state: 1 })
  // The times run from `at + 1` to `at + 50`. Fifty changed chats still arrive one by one; the
  // fifty-first makes the server send none and set `isTooMuch`.
  const times = Array.from({ length: 50 }, (_, n) => at + n + 1)
  await insert(world.db, 'T_friend', times.map(changed))
  expect(await receive(anna, at)).toMatchObject({ isTooMuch: false, friends: { length: 50 }, at: at + 50 })
  await insert(world.db, 'T_friend', [changed(at + 51)])
  expect(await receive(anna, at)).toMatchObject({ isTooMuch: true, friends: [] })
})

test('a stranger who writes to a user is added to the user’s list, and is not added again when the user follows him', async () => {
  const [anna, ben] = [await world.person('anna'), await world.person('ben')]
  // Only Ben follows Anna, so she has no record of him until his message arrives.
  await follow(ben, anna)
  // ben's own number of unread messages must not come into anna's list
  await update(world.db, 'uni-id-users', { _id: ben.uid }, { infoCount: 99 })
  await say(ben, anna, '你好')
  await receive(anna)
  const [stranger] = await friendOf(anna, ben)
  expect(stranger).toMatchObject({ nickname: 'ben', tpye: '个人', state: '0', infoCount: 1, uid: anna.uid })
  // Following the stranger returns the id of the record that his message made. The record changes
  // its state to 1 and keeps its log.
  expect((await follow(anna, ben)).ids).toEqual([stranger!._id])
  // Two requests at once, as from a double tap, must still leave a single record.
  await Promise.all([follow(ben, anna), follow(ben, anna)])
  expect(await friendOf(anna, ben)).toMatchObject([{ state: 1, log: [{ content: '你好' }] }])
  expect(await friendOf(ben, anna)).toHaveLength(1)
})

test('a friend’s new name shows from his next message on, unless the user has given him another one', async () => {
  const [anna, ben] = await twoFriends()
  const called = (nickname: string) => anna.ask('T_friend', 'XiuGai', { contentObj: { nickname } })
  const chooses = (nickname: string) => update(world.db, 'uni-id-users', { _id: ben.uid }, { nickname })
  const nameAfter = async (text: string) => {
    await say(ben, anna, text)
    await receive(anna)
    return (await friendOf(anna, ben))[0]!.nickname
  }
  // Anna's record and Ben's account both start with the placeholder name, so that the next message
  // has a name to replace.
  await Promise.all([called(UNNAMED), chooses(UNNAMED)])
  expect(await nameAfter('一')).toBe(UNNAMED)
  await chooses('林师傅')
  expect(await nameAfter('二')).toBe('林师傅')
  await called('木工')
  // Ben's account is still called 林师傅 here, but the name that Anna chose stays.
  expect(await nameAfter('三')).toBe('木工')
})

test('messages of a blocked friend don’t arrive, and a print order is not shown as a message', async () => {
  const [anna, ben] = await twoFriends()
  const [{ _id }] = (await friendOf(anna, ben)) as [Doc]
  await anna.ask('T_friend', 'XiuGai', { matchObj: { _id }, contentObj: { state: BLOCKED } })
  // `say` would throw on a refusal, so this also shows that the blocked sender is not told.
  await say(ben, anna, '喂')
  const order = { order: 'print', sendUsid: 'somebody', receiptUsid: anna.uid, receipTime: '', content: 'job€激光' }
  await insert(world.db, 'T_message', [order])
  expect(await receive(anna)).toMatchObject({ count: 0, isMore: false })
  // Both the blocked message and the print order are settled, though neither was shown. If they
  // stayed without a `receipTime`, each later fetch would find them again.
  expect(await find(world.db, 'T_message', { receiptUsid: anna.uid, receipTime: '' })).toEqual([])
  // The blocked friend still counts as a record, and the sender of the print order has not been
  // added as a stranger.
  expect(await anna.ask('T_friend', 'ChaXunCount', { matchObj: { uid: anna.uid } })).toMatchObject({ total: 1 })
  expect(await log(anna, ben)).toEqual([])
})

test('many waiting messages come in parts, the oldest first', async () => {
  const [anna, ben] = await twoFriends()
  // Adding 1000 gives all ids four digits, so they sort as texts in the order of their numbers.
  // Messages 0 to 299 are short; the last 30 have 45,000 characters each, well over a million
  // together.
  const message = (n: number) => ({
    _id: `flood-${1000 + n}`,
    sendUsid: ben.uid,
    receiptUsid: anna.uid,
    receipTime: '',
    register_date: n,
    contentType: 1,
    content: `${n} ${'长'.repeat(n < 300 ? 10 : 45_000)}`,
  })
  await insert(
    world.db,
    'T_message',
    Array.from({ length: 330 }, (_, n) => message(n)),
  )
  const first = await call<Received>(anna, 'receiveChat', { since: 0 })
  // The first part stops at 200 of the 330 messages, all of them short ones.
  expect(first).toMatchObject({ isMore: true, count: 200 })
  expect(JSON.stringify(first).length).toBeLessThan(100_000)
  await receive(anna)
  const [{ _id: sid, log: newest, infoCount }] = (await friendOf(anna, ben)) as [Doc]
  expect(infoCount).toBe(330)
  // these messages are long: only the newest one comes with the friend's record, and the app asks for older ones
  expect(newest.map(({ content }: LogItem) => parseInt(content))).toEqual([329])
  // Asks for what is older than the one message that came along. The answer runs from new to old,
  // three at a time, and `parseInt` reads the number before the space.
  const matchObj = { sid, register_date: { $lt: newest[0].register_date } }
  const older = (await anna.ask('T_friendLog', 'ChaXun', { matchObj, projectObj: { content: 1 }, pageSize: 3 })).data!
  expect(older.map(({ content }) => parseInt(content))).toEqual([328, 327, 326])
})

test('a user who has sent a thousand messages can send no more until the receiver’s phone has fetched them', async () => {
  const [anna, ben] = await twoFriends()
  const unread = { sendUsid: ben.uid, receiptUsid: anna.uid, receipTime: '', contentType: 1, content: '在吗' }
  // Written straight into the table, because the thousand messages would otherwise take a thousand
  // requests. The next one meets the limit, and fetching makes room again.
  await insert(world.db, 'T_message', Array(1000).fill(unread))
  await expect(say(ben, anna, '在吗')).rejects.toThrow('429')
  await receive(anna)
  expect((await friendOf(anna, ben))[0]).toMatchObject({ infoCount: 1000 })
  await say(ben, anna, '你好')
})

describe('a user’s chat log', () => {
  test('no other user can read or delete a chat log, not even if he puts its id into a record of his own', async () => {
    const [anna, ben] = await twoFriends()
    await say(anna, ben, '秘密')
    const [{ _id }] = (await friendOf(anna, ben)) as [Doc]
    // Ben stores the id of Anna's record in a field that he may write. The first query below then
    // renames that field to `_id`, in the hope that the server attaches the log belonging to that
    // id.
    await ben.ask('T_friend', 'XiuGai', { matchObj: { nickname_fid: anna.uid }, contentObj: { remark: _id } })
    const asked = [
      await ben.ask('T_friend', 'ChaXun', { projectObj: { _id: '$remark', log: 1 } }),
      await ben.ask('T_friendLog', 'ChaXun', { matchObj: { sid: _id } }),
    ]
    // Searching the whole answers as text finds the secret in whatever field it might turn up.
    expect(JSON.stringify(asked)).not.toContain('秘密')
    const matchObj = { sid: _id }
    // Deleting a foreign log raises no error; that it had no effect shows in the last check.
    expect(await ben.ask('T_friendLog', 'ShanChu', { matchObj })).toEqual({})
    await expect(ben.ask('T_friendLog', 'TianJia', { contentObj: { sid: _id } })).rejects.toThrow('403')
    expect(await log(anna, ben)).toEqual(['> 秘密'])
  })

  test('a user deletes one message, or all, or the friend with his log', async () => {
    const [anna, ben] = await twoFriends()
    for (const text of ['一', '二', '三']) await say(anna, ben, text)
    const [friend] = (await friendOf(anna, ben)) as [Doc]
    const items = () => find(world.db, 'T_friendLog', { sid: friend._id })
    const { at } = await receive(anna)
    await anna.ask('T_friendLog', 'ShanChu', { matchObj: { _id: friend.log[1]._id } })
    expect((await receive(anna, at)).friends[0]!.log).toHaveLength(2)
    // The phone sends back the log as it was before the deletion, together with a new label. The
    // deleted 二 must not return through such an outdated copy.
    await anna.ask('T_friend', 'XiuGai', {
      matchObj: { _id: friend._id },
      contentObj: { log: friend.log, label: '新' },
    })
    expect(await log(anna, ben)).toEqual(['> 一', '> 三'])
    // An empty log, unlike the outdated one above, does count: it clears the chat.
    await anna.ask('T_friend', 'XiuGai', { matchObj: { _id: friend._id }, contentObj: { log: [] } })
    expect(await items()).toEqual([])
    // Gives the log an item again, so that deleting the friend has something to take along.
    await say(anna, ben, '四')
    await anna.ask('T_friend', 'ShanChu', { matchObj: { _id: friend._id, uid: anna.uid, used: { $ne: 1 } } })
    expect(await items()).toEqual([])
    await receive(ben)
    // Ben fetches for the first time here and gets all four messages: Anna's deletions touch her
    // own log and not his.
    expect(await log(ben, anna)).toEqual(['一', '二', '三', '四'])
  })
})

// Each fault is laid over a message that is otherwise valid, so the status can come from that
// fault alone. The picture's address, for instance, is refused with 400, while the earlier test
// sends `/files/a` as every kind without trouble.
test.each([
  ['without a text', { content: '' }, 400],
  ['without an id', { hasBeenSentId: '' }, 400],
  ['with a text of 30,000 characters', { content: 'x'.repeat(30_000) }, 413],
  ['in the name of another user', { nickname_fid: 'somebody' }, 401],
  ['a picture from elsewhere', { contentType: 3, content: 'https://elsewhere.example/seen.png' }, 400],
])('a message is refused: %s', async (_, fault, status) => {
  const [anna, ben] = await twoFriends()
  await expect(say(anna, ben, '你好', 'send-x', fault)).rejects.toThrow(String(status))
})
