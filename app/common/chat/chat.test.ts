/*
 * Runs the way of a message from the text box to the server, with fakes for storage, uploads,
 * requests, dialogs and the network state. `start` stands for opening the app: it drops what
 * memory holds, while the `phone` and `files` maps keep their content, so a second `start` in a
 * test is a restart. `answer` decides how the fake server reacts to a text, and `stored` lists
 * what it accepted, in order. Time is faked too, so retries and waits run when a test calls
 * `seconds`, and the state of the chat is then read through `shown`.
 */
import { openAsBlob } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { PICTURE, TEXT, type LogItem, type Outgoing } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { emit } from '#app/kit/bus.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { upload } from '#app/kit/files.ts'
import { da, forgetUser } from '#app/common/data/da.ts'
import { draftFor, say, sendAgain, sendDraft, sendUnsent } from './chat.ts'
import { removeItem } from './log.ts'
import { getStoFriendList } from './friend-cache.ts'

/**
 * Vitest moves `vi.mock` above the imports, so the maps that its factory uses have to be hoisted
 * as well. Values are held as JSON text: what is read back is a new object, as after a real
 * restart, and not the one that the app still has in memory.
 */
const phone = vi.hoisted(() => new Map<string, string>())
const files = vi.hoisted(() => new Map<string, File>())
/**
 * A missing key gives undefined, which `JSON.parse` would refuse with an error.
 */
const read = (text?: string) => text && JSON.parse(text)
vi.mock('#app/kit/storage.ts', () => ({
  getStorage: (key: string) => read(phone.get(key)),
  setStorage: (key: string, value: unknown) => phone.set(key, JSON.stringify(value)),
  removeStorage: (key: string) => phone.delete(key),
  storedUnder: (start: string) => [...phone].filter(([key]) => key.startsWith(start)).map(([, text]) => read(text)),
  // Without room the `&&` stops before `set`, so nothing is stored and the answer is false.
  // Otherwise `set` returns the map, which counts as true. `hasRoom` is declared further down,
  // which works because it is read when a file is stored and not when the mock is made.
  storeFile: async (key: string, file: File) => Boolean(hasRoom && files.set(key, file)),
  storedFile: async (key: string) => files.get(key),
  removeFile: (key: string) => files.delete(key),
}))
// The rest of the module stays real, since the chat also needs `addressOf` to show a local file.
vi.mock('#app/kit/files.ts', async (original) => ({ ...(await original<object>()), upload: vi.fn() }))
// `CloudError` stays the real class, so that the errors thrown here are of the same class as those
// that the app knows.
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), modal: vi.fn() }))
vi.mock('#app/kit/phone.ts', () => ({ networkType: () => 'wifi' }))

/** The texts that the server has stored, and the status of its next answer: undefined for a lost request. */
let stored: string[]
let answer: (content: string) => number | undefined
/**
 * The server's clock: it grows by one with each stored message, so a message that is stored later
 * gets a larger `register_date`.
 */
let at = 0
let hasRoom = true

beforeEach(() => {
  // The fake clock has to run before `start`, or timers that the app sets there would be real ones
  // that `seconds` can't move.
  vi.useFakeTimers()
  vi.clearAllMocks()
  phone.clear()
  files.clear()
  hasRoom = true
  vi.mocked(upload).mockImplementation(async (_, name) => `/files/x/${name}`)
  start([friendOf('anna'), friendOf('ben')])
  stored = []
  answer = () => 200
  // A status other than 200 throws before the push, so `stored` holds accepted texts alone. An
  // answer of undefined becomes status 0, the same as a request without a network.
  vi.mocked(call).mockImplementation(async (_, message) => {
    const { item } = message as Outgoing
    const status = answer(item.content) ?? 0
    if (status !== 200) throw new CloudError(`${status}`, status)
    stored.push(item.content)
    return { item: { ...item, _id: item.content, register_date: ++at }, at }
  })
})
// The user is signed out first, and then a minute passes on the fake clock, so that timers left by
// one test run out before the next begins. Real timers come last, because `seconds` needs the fake
// ones.
afterEach(async () => {
  forgetUser()
  await seconds(60)
  vi.useRealTimers()
})

/**
 * `_id` and `nickname_fid` differ on purpose: "anna!" and "anna". Code that takes one for the
 * other fails in these tests.
 */
const friendOf = (nickname_fid: string): Doc => ({ _id: `${nickname_fid}!`, nickname_fid, uid: 'me', log: [] })

/** Starts the app with these friends, or with those that the phone has stored. */
function start(friends?: Doc[]) {
  // This also empties the friend list, without which `getStoFriendList` below would keep the
  // loaded friends and read nothing from the phone.
  forgetUser()
  da.uid = 'me'
  if (friends) da.friendList = friends
  else getStoFriendList()
  da.friendNews.state = 'there'
  sendUnsent()
}
/**
 * Looks the friend up at every call, because after another `start` the list holds new objects and
 * an old reference would show an old log.
 */
const friend = (id = 'anna') => (da.friendList as Doc[]).find(({ nickname_fid }) => nickname_fid === id)!
const write = (...texts: string[]) => {
  for (const content of texts) void say(friend(), { content, contentType: TEXT })
}
/**
 * One pair per message: its text, and "…" while it is being sent, else the reason why it waits or
 * was refused. An empty second text means that it has arrived.
 */
const shown = () => friend().log.map(({ content, sendCol, fault }: LogItem) => [content, sendCol ? '…' : fault || ''])
/**
 * `seconds(0)` is useful too: it lets waiting promises and timers that are due run without moving
 * the clock.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)

test('a text that one user has begun is not shown to the next user of the phone, though he has the same friends', () => {
  draftFor(friend()).content = '只给安娜看'
  da.uid = 'other'
  // Both lookups use a new object with another `_id`. So the draft hangs on the user and the
  // receiver, and not on the friend object or its `_id`.
  expect(draftFor({ ...friendOf('anna'), _id: 'hers' }).content).toBe('')
  da.uid = 'me'
  expect(draftFor({ ...friendOf('anna'), _id: 'again' }).content).toBe('只给安娜看')
})

test('a picture whose sender has signed out is not sent in the name of the next user', async () => {
  const hers = friend()
  forgetUser()
  Object.assign(da, { uid: 'other', friendList: [{ ...friendOf('anna'), uid: 'other' }] })
  // The friend still has `uid` "me" while "other" is signed in, so the message is not even added
  // to a chat. The promise of `say` then never ends, and awaiting it would hang the test.
  void say(hers, { content: '/files/a.png', contentType: PICTURE })
  await seconds(1)
  expect(stored).toEqual([])
})

test('a photo that the user deletes from his album before there is a network is sent all the same', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'album-'))
  // A real file is needed: `openAsBlob` reads from the disk when the content is asked for, so the
  // blob becomes unreadable once the file is gone, like a photo chosen from an album.
  const album = join(folder, '单据.png')
  await writeFile(album, '单据')
  const sent: string[] = []
  // The first upload fails as if there were no network. The second comes after the file was
  // deleted and can succeed only with the copy that `inMemory` made.
  vi.mocked(upload).mockRejectedValueOnce(new CloudError('', 0))
  vi.mocked(upload).mockImplementation(async (file, name) => {
    sent.push(await file.text().catch(() => 'unreadable'))
    return `/files/x/${name}`
  })
  void say(friend(), { file: new File([await openAsBlob(album)], '单据.png', { type: 'image/png' }) })
  // `seconds` would not do here, since reading from the disk takes real time that the fake clock
  // does not cover.
  await vi.waitFor(() => expect(upload).toHaveBeenCalledTimes(1))
  await rm(folder, { recursive: true })
  emit('serverIsBack')
  await vi.waitFor(() => expect(sent).toEqual(['单据']))
})

test('when the user opens the app again, it sends the waiting messages in the order in which he wrote them', async () => {
  answer = () => undefined
  await seconds(3)
  write('一', '二')
  await seconds(0)
  answer = (text) => (text === '一' && at === 0 ? (at++, undefined) : 200)
  start([friendOf('anna')])
  write('三')
  // The new friend object has an empty log, so the two earlier messages are on the phone but not
  // yet in this chat. They appear before the third once they are sent.
  expect(shown().map(([text]: string[]) => text)).toEqual(['三'])
  await seconds(2)
  expect(stored).toEqual(['一', '二', '三'])
  expect(shown()).toEqual([
    ['一', ''],
    ['二', ''],
    ['三', ''],
  ])
  expect([...phone.keys()].filter((key) => key.includes('unsent'))).toEqual([])
})

test('if a window is closed before it has sent its messages, the next window that comes to the front sends them', async () => {
  answer = () => undefined
  write('一')
  // The `phone` map plays the storage that two windows share. It is emptied before `start`, so
  // that this window knows nothing of the message, and filled again afterwards as if the other
  // window had left it there.
  const left = new Map(phone)
  phone.clear()
  start([friendOf('anna')])
  answer = () => 200
  for (const [key, value] of left) phone.set(key, value)
  emit('appInFront')
  await seconds(0)
  expect([stored, shown()]).toEqual([['一'], [['一', '']]])
})

// These three are passing troubles: the messages stay in the queue and are tried again, unlike
// after a 409, which refuses the message for good.
test.each([undefined, 500, 429])(
  'after an answer of %s all messages show why they wait, and are sent once the server answers',
  async (status) => {
    answer = () => status
    write('一', '二')
    void say(friend('ben'), { content: '给本', contentType: TEXT })
    expect(shown()[0]).toEqual(['一', '…'])
    await seconds(25)
    const fault = status ? `${status}` : '请检查网络！'
    expect(shown()).toEqual([
      ['一', fault],
      ['二', fault],
    ])
    answer = () => 200
    emit('serverIsBack')
    await seconds(0)
    // Sorted, because the order between messages to two different friends is not part of what is
    // tested.
    expect(stored.sort()).toEqual(['一', '二', '给本'].sort())
  },
)

test('a message whose request is never answered is sent again', async () => {
  // Just the first request hangs, and the next gets the usual answer. Within 17 seconds the app
  // must have given up waiting and asked again.
  vi.mocked(call).mockReturnValueOnce(new Promise(() => {}))
  write('一')
  await seconds(17)
  expect(stored).toEqual(['一'])
})

test('a tap on a waiting message sends it again under the same id', async () => {
  answer = () => undefined
  write('一')
  await seconds(25)
  answer = () => 200
  sendAgain(friend(), friend().log[0])
  await seconds(0)
  // Takes the ids of all requests, also of those that failed before the tap. With one id for them
  // all, a repeated message can be recognised as the same one.
  const ids = vi.mocked(call).mock.calls.map(([, message]) => (message as Outgoing).item.hasBeenSentId)
  expect(new Set(ids).size).toBe(1)
  expect(shown()).toEqual([['一', '']])
})

test('a refused message stays in the chat with the reason, and the others are sent', async () => {
  answer = (text) => (text === '二' ? 409 : 200)
  write('一', '二', '三')
  await seconds(0)
  // The refused message ends up last, because the sent ones take their place before those that the
  // server does not have.
  const kept = [
    ['一', ''],
    ['三', ''],
    ['二', '409'],
  ]
  expect(shown()).toEqual(kept)
  // The friend list is written to the phone 2 seconds after a change. An earlier `start` would not
  // find the sent messages there.
  await seconds(2)
  start()
  // Long enough for a new try to show up. A refusal has to outlast the restart, so "二" must not
  // reach `stored`.
  await seconds(30)
  expect([stored, shown()]).toEqual([['一', '三'], kept])
  expect(await removeItem(friend(), friend().log[2])).toBe(true)
  start()
  expect(shown()).toHaveLength(2)
})

test('a refused message to a deleted friend is shown in a dialog with the reason', async () => {
  answer = () => 409
  write('还在吗')
  // The friend goes while the request is under way, so there is no chat left in which the reason
  // could be read.
  da.friendList = []
  await seconds(0)
  expect(modal).toHaveBeenCalledWith(expect.objectContaining({ content: expect.stringContaining('还在吗') }))
})

test('when the sign-in has expired, the app tries only once to send, and the messages wait until the user signs in again', async () => {
  answer = () => 401
  write('一')
  // Two minutes leave room for many retries, but after a 401 none may come. The call of
  // `sendUnsent` below plays the new sign-in.
  await seconds(120)
  expect(call).toHaveBeenCalledTimes(1)
  answer = () => 200
  sendUnsent()
  await seconds(0)
  expect(stored).toEqual(['一'])
})

describe('a recording', () => {
  const speak = () =>
    void say(friend(), { file: new File(['x'], '语音.mp3', { type: 'audio/mpeg' }), contentDuration: 60 })
  // Returns a function, so that the rejected promise is made at the moment of the upload and never
  // lies around unhandled.
  const fails = (status: number) => () => Promise.reject(new CloudError(`${status}`, status))

  test('without a network a recording waits with the texts, even while the app is closed, and later all are sent in order', async () => {
    vi.mocked(upload).mockImplementation(fails(0))
    answer = () => undefined
    write('一')
    speak()
    write('三')
    await seconds(25)
    expect(shown().map(([, state]: string[]) => state)).toEqual(Array(3).fill('请检查网络！'))
    start([friendOf('anna')])
    vi.mocked(upload).mockImplementation(async (_, name) => `/files/x/${name}`)
    answer = () => 200
    emit('serverIsBack')
    await seconds(3)
    expect(stored).toEqual(['一', '/files/x/语音.mp3', '三'])
    // `phone.size &&` guards against an empty proof: were nothing at all on the phone, the result
    // would be 0 and not an empty list. The stored recording must be gone as well once the server
    // has it.
    expect([phone.size && [...phone.keys()].filter((key) => key.includes('unsent')), files.size]).toEqual([[], 0])
  })

  test('a recording that takes long to upload lets the texts behind it go first', async () => {
    let arrive = (_: string) => {}
    // The promise runs its function at once, so `arrive` already ends this upload when `speak` is
    // called.
    vi.mocked(upload).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
    speak()
    write('二')
    // After 5 seconds the text still waits, to keep the order. After 11 it has gone ahead, so the
    // patience of the queue ends in between.
    await seconds(5)
    expect(stored).toEqual([])
    await seconds(6)
    expect(stored).toEqual(['二'])
    arrive('/files/x/语音.mp3')
    await seconds(0)
    expect(stored).toEqual(['二', '/files/x/语音.mp3'])
  })

  test('the user reads the name of a refused recording, and the texts behind it are sent', async () => {
    vi.mocked(upload).mockImplementationOnce(fails(413))
    speak()
    write('二')
    await seconds(0)
    expect(toast).toHaveBeenCalledWith('《语音.mp3》发送失败，413')
    expect(stored).toEqual(['二'])
  })

  test('a user whose phone has no room for a recording is warned not to close the app, and told of the loss if he does', async () => {
    hasRoom = false
    // The upload must fail as well: the warning is shown only for a message that is still unsent
    // when storing turns out to have failed.
    vi.mocked(upload).mockImplementation(fails(0))
    speak()
    await seconds(0)
    expect(toast).toHaveBeenCalledWith(expect.stringContaining('请不要关闭应用'))
    // The restart loses the file from memory, and the phone has no copy. The upload then ends with
    // status 410 and the text that is expected here.
    start([friendOf('anna')])
    await seconds(0)
    expect(toast).toHaveBeenCalledWith(expect.stringContaining('没有保存下来'))
  })

  test('a recording that the user deletes in another window during its upload is not sent', async () => {
    let arrive = (_: string) => {}
    vi.mocked(upload).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
    speak()
    await seconds(0)
    // Windows share the storage, so emptying it during the upload looks to this window like a
    // deletion in another one.
    phone.clear()
    arrive('/files/x/语音.mp3')
    await seconds(3)
    expect([stored, shown()]).toEqual([[], []])
  })

  test('a recording whose speaker has to sign in again is uploaded after that', async () => {
    vi.mocked(upload).mockImplementation(fails(401))
    speak()
    await seconds(120)
    expect(upload).toHaveBeenCalledTimes(1)
    vi.mocked(upload).mockImplementation(async (_, name) => `/files/x/${name}`)
    sendUnsent()
    await seconds(0)
    expect(stored).toEqual(['/files/x/语音.mp3'])
  })
})

test('a message to a friend without an account stays in his chat, and is in no other', async () => {
  answer = () => 409
  // These friends have neither `nickname_fid` nor `uid`, so nothing but `_id` tells them apart. A
  // key made from the missing field would be the same for both and put the message into both
  // chats.
  start([
    { _id: 'x', log: [] },
    { _id: 'y', log: [] },
  ])
  const [one, other] = da.friendList as [Doc, Doc]
  void say(one, { content: '在吗', contentType: TEXT })
  // Longer than the 2 seconds after which the friends are stored, since the next `start` reads
  // them from the phone.
  await seconds(3)
  start()
  expect((da.friendList as Doc[]).map(({ log }) => log.length)).toEqual([1, 0])
  expect(other.log).toEqual([])
})

test('when the app loads the stored friends a second time, it keeps those that it already has', () => {
  const held = friend()
  getStoFriendList()
  // `toBe` asks for the same object: an equal copy would cut open pages off from later changes.
  expect(friend()).toBe(held)
})

test('friends with unread messages come first in the list, followed by the friend to whom the user has just written', () => {
  Object.assign(friend('ben'), { infoCount: 1 })
  // "carl" stands first at the start, so the expected order can come only from the sorting that
  // `say` sets off. "ben" leads with 1 unread message, and "anna" follows because her chat has the
  // newest one.
  start([friendOf('carl'), friend('ben'), friendOf('anna')])
  write('你好')
  expect((da.friendList as Doc[]).map(({ nickname_fid }) => nickname_fid)).toEqual(['ben', 'anna', 'carl'])
})

test('the text box is empty as soon as its message is in the chat', () => {
  const draft = draftFor(friend())
  draft.content = '你好'
  sendDraft(friend())
  // Nothing is awaited before this check, so the box is emptied and the message shown in the same
  // step, long before the server answers.
  expect([draft.content, shown()]).toEqual(['', [['你好', '…']]])
})
