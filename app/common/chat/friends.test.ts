/*
 * Checks how the friend list and its chats stay equal to what the server has. `getFriend` loads
 * the friends page by page, `receive` then asks for news since the last known time, and `mergeLog`
 * joins the messages they bring with those that the phone shows. The state lies in `da` and is
 * shared by the tests, so `forgetUser` runs before each. The fake `call` serves the friends from
 * `rows` and the news from `news`, and a test puts single answers or failures before these where
 * the order of events matters.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { LogItem } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { emit, on } from '#app/kit/bus.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { da, forgetUser } from '#app/common/data/da.ts'
import { fetchChange, changeFriends, friendsLoaded, getFriend, receive, removeHere } from './friends.ts'
import { closeLog, friendToKeep, insertSent, loadOlder, markRead, mergeLog, noteOwnChange, openLog } from './log.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { Audio } from './sounds.ts'
import { addUnsent } from './unsent.ts'

vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
// The phone starts empty and stores nothing. `storedUnder` has to give a list all the same,
// because its result is gone through.
vi.mock('#app/kit/storage.ts', () => ({
  getStorage: vi.fn(),
  setStorage: vi.fn(),
  removeStorage: vi.fn(),
  removeFile: vi.fn(),
  storedUnder: vi.fn(() => []),
}))
vi.mock('#app/common/request/request.ts', () => ({ request: async () => true, zuvData: vi.fn(), rowsOf: vi.fn() }))
vi.mock('#app/kit/phone.ts', () => ({ networkType: () => 'wifi', setScreenAwake: vi.fn() }))
vi.mock('./sounds.ts', () => ({ Audio: vi.fn() }))

const item = (id: string, more: Partial<LogItem> = {}) => ({ hasBeenSentId: id, content: id, ...more }) as LogItem
/**
 * `up_time` is 1 unless a test sets it, which is why the first request for news after a load asks
 * for changes since 1.
 */
const friend = (_id: string, more: Doc = {}): Doc => ({
  _id,
  uid: 'me',
  nickname_fid: `${_id}!`,
  log: [],
  up_time: 1,
  ...more,
})

let rows: Doc[]
let news: Doc
/**
 * Counts from the last `clearAllMocks`, so it covers the requests of the running test, also those
 * that failed.
 */
const payloadsOf = (name: string) =>
  vi
    .mocked(call)
    .mock.calls.filter(([one]) => one === name)
    .map(([, payload]) => payload as Doc)

beforeEach(() => {
  forgetUser()
  da.uid = 'me'
  rows = []
  news = {}
  vi.clearAllMocks()
  vi.mocked(call).mockImplementation(async (name, payload: any) => {
    // Pages hold 500 rows and are counted from 1: page 2 gives rows 500 to 999, and a page after
    // the end is an empty list.
    if (name === 'ZSGC') return { data: { data: rows.slice((payload.page - 1) * 500, payload.page * 500) } }
    // An answer without news, over which a test lays the fields that it sets in `news`.
    return { friends: [], at: 1, count: 0, isMore: false, isTooMuch: false, ...news }
  })
})

const names = () => (da.friendList || []).map(({ _id }) => _id)

describe('the friend load', () => {
  // A full page can't tell whether it was the last, so 500 friends take a second request that
  // comes back empty. 1234 friends come as 500, 500 and 234, and the short third page ends the
  // load.
  test.each([
    [500, 2],
    [1234, 3],
  ])('%i friends are loaded with %i requests, and a second load gives the same list', async (count, requests) => {
    rows = Array.from({ length: count }, (_, at) => friend(`f${at}`))
    await getFriend()
    expect(payloadsOf('ZSGC')).toHaveLength(requests)
    await getFriend()
    expect(names()).toHaveLength(count)
  })

  test('a page that needs a friend waits for the load, which is tried again after a failure', async () => {
    // The failure must not be remembered: a later call starts a new load, and two calls at once
    // still give each friend once.
    vi.mocked(call).mockRejectedValueOnce(new CloudError('', 0))
    await expect(friendsLoaded()).rejects.toThrow()
    rows = [friend('a')]
    await Promise.all([friendsLoaded(), friendsLoaded()])
    expect(names()).toEqual(['a'])
  })

  test('if a request for the friends gets no answer, the app sends it again within ten seconds', async () => {
    vi.useFakeTimers()
    let end = () => {}
    // This request stays open until `end` is called, while the request that the app sends after it
    // gets the usual answer.
    vi.mocked(call).mockImplementationOnce(() => new Promise((resolve) => (end = () => resolve({}))))
    const loaded = vi.fn()
    const load = getFriend().then(loaded)
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    // Counted before `end` is called, since the late answer to the first request could otherwise
    // finish the load and hide that no second one was sent.
    const times = loaded.mock.calls.length
    end()
    await load
    expect(times).toBe(1)
  })

  test('after a load that breaks off, the app asks for all news since the last complete load', async () => {
    rows = Array.from({ length: 501 }, (_, at) => friend(`f${at}`))
    await getFriend()
    // Page one brings a friend with `up_time` 9, and page two fails. Had the phone taken 9 as the
    // time of its last news, it would miss changes before 9 among the friends of page two. So it
    // must still ask since 1.
    rows[0] = friend('f0', { up_time: 9 })
    const firstPage = { data: { data: rows.slice(0, 500) } }
    vi.mocked(call).mockResolvedValueOnce(firstPage).mockRejectedValueOnce(new CloudError('', 500))
    await expect(getFriend()).rejects.toThrow()
    await receive()
    expect(payloadsOf('receiveChat')).toEqual([{ since: 1 }])
  })

  test('friends with the most unread messages come first, and then those with the newest message', async () => {
    const messageAt = (register_date: number) => ({ log: [item('x', { register_date })] })
    // As texts, "9" would sort above "10", so this order also proves that the counts are compared
    // as numbers. The two friends without unread messages follow by the `register_date` of their
    // message.
    rows = [
      friend('old', messageAt(1)),
      friend('9', { infoCount: 9 }),
      friend('new', messageAt(2)),
      friend('10', { infoCount: 10 }),
    ]
    await getFriend()
    expect(names()).toEqual(['10', '9', 'new', 'old'])
  })
})

describe('news', () => {
  test('news change the friends that they name, and make one sound for all messages', async () => {
    rows = [friend('a', { nickname: '旧' }), friend('gone')]
    await getFriend()
    // Held from before the news came, and checked afterwards: the friend is changed in place, so a
    // page that shows this object sees the new name.
    const [a] = da.friendList as Doc[]
    const heard = vi.fn()
    const stop = on('friendList', heard)
    const friends = [friend('a', { nickname: '新', infoCount: 3 }), { _id: 'gone', uid: 'del_me' }, friend('b')]
    // `isMore` makes the phone ask again at once, this time since 5, the `at` of the first answer.
    // Both answers count new messages, yet sound and event come once, after the last one.
    vi.mocked(call)
      .mockResolvedValueOnce({ friends, at: 5, count: 3, isMore: true })
      .mockResolvedValueOnce({ friends: [], at: 5, count: 1, isMore: false })
    await receive()
    stop()
    expect(names()).toEqual(['a', 'b'])
    expect(a).toMatchObject({ nickname: '新', infoCount: 3 })
    expect(Audio).toHaveBeenCalledTimes(1)
    expect(heard).toHaveBeenCalledTimes(1)
    expect(payloadsOf('receiveChat').map(({ since }) => since)).toEqual([1, 5])
  })

  test('news are fetched by one request at a time, and all calls during a request share the next one', async () => {
    await Promise.all([receive(), receive(), receive()])
    expect(payloadsOf('receiveChat')).toHaveLength(1)
    const first = receive()
    // Gives the first request a moment to start. Calls made before that would join it, as the
    // three above do. The two later calls come too late for it and share one new request, which
    // makes 3 in total.
    await Promise.resolve().then(() => {})
    await Promise.all([first, receive(), receive()])
    expect(payloadsOf('receiveChat')).toHaveLength(3)
  })

  test('a change that this phone has made itself costs no request', async () => {
    rows = [friend('a')]
    await receive()
    // The news fetched so far reach up to 1, and 7 is noted as made here. The two numbers below
    // thus stand for both kinds of change that this phone already knows.
    da.friendNews.ownChanges.add(7)
    fetchChange(1)
    fetchChange(7)
    await receive()
    expect(payloadsOf('receiveChat')).toHaveLength(2)
    fetchChange(8)
    await receive()
    expect(payloadsOf('receiveChat')).toHaveLength(3)
  })

  test('news are asked for again until they come', async () => {
    rows = [friend('a')]
    await receive()
    vi.useFakeTimers()
    vi.mocked(call).mockRejectedValueOnce(new CloudError('', 0)).mockRejectedValueOnce(new CloudError('', 500))
    news = { friends: [friend('b')], at: 2 }
    await receive().catch(() => {})
    await vi.advanceTimersByTimeAsync(10_000)
    vi.useRealTimers()
    expect(names()).toEqual(['a', 'b'])
    // One request at the start, two that fail with status 0 and 500, and the one that brings
    // friend "b".
    expect(payloadsOf('receiveChat')).toHaveLength(4)
  })

  test('a message that the user sends while the app fetches news stays in the chat, and news are fetched again', async () => {
    const [before, own] = [item('1', { register_date: 1 }), item('2', { register_date: 7.001 })]
    rows = [friend('a', { log: [before] })]
    await receive()
    const one = (da.friendList as Doc[])[0]!
    let shown: LogItem[] = []
    // The user's message is stored at 7 while the answer on its way still describes the chat at 3.
    // Taking over that answer's log as it is would make the message vanish.
    vi.mocked(call).mockImplementationOnce(async () => {
      one.log = [...one.log, own]
      noteOwnChange({ up_time: 7 })
      return { friends: [friend('a', { log: [before], up_time: 3 })], at: 3 }
    })
    vi.mocked(call).mockImplementationOnce(async () => {
      // Looks at the chat between the two answers, when the own message is known to the phone
      // alone.
      shown = one.log
      return { friends: [friend('a', { log: [before, own], up_time: 7 })], at: 7 }
    })
    await receive()
    expect(shown).toHaveLength(2)
    // The first request comes before any friend is loaded and so has no time to start from: it
    // asks with the largest number. The 3 proves that the phone went on from the answer's time,
    // and not from 7, the time of its own change.
    expect(payloadsOf('receiveChat').map(({ since }) => since)).toEqual([Number.MAX_SAFE_INTEGER, 1, 3])
  })

  test('when a friend is unblocked, the phone fetches what he has written meanwhile', async () => {
    rows = [friend('a', { state: 4 }), friend('b', { state: 4 })]
    await getFriend()
    news = { friends: [friend('a', { state: 1 })], at: 2 }
    await receive()
    // `receive` alone would make one request, as `isMore` is false. The second comes from the
    // change of state from 4, blocked, to 1. The same holds below, where the user lifts the block
    // on this phone: 2 and 2 make 4.
    expect(payloadsOf('receiveChat')).toHaveLength(2)
    vi.mocked(zuvData).mockResolvedValueOnce({})
    await changeFriends({ _id: 'b' }, { state: 1 })
    await receive()
    expect(payloadsOf('receiveChat')).toHaveLength(4)
  })

  test.each([
    ['marks all chats as read', {}, { infoCount: '' }],
    ['empties the chat', { _id: 'a' }, { log: [] }],
  ])('a message arrives while the user %s: the phone shows this message as unread', async (_, matchObj, contentObj) => {
    rows = [friend('a', { infoCount: 1, log: [item('1', { register_date: 1 })] })]
    await getFriend()
    // The message arrives inside the request that makes the change. The server dates the change 7
    // and the message 9, so the message is the newer one and must survive both the reading and the
    // emptying.
    vi.mocked(zuvData).mockImplementationOnce(async () => {
      news = { friends: [friend('a', { infoCount: 1, up_time: 9, log: [item('2', { register_date: 9 })] })], at: 9 }
      await receive()
      return { up_time: 7 }
    })
    await changeFriends(matchObj, contentObj)
    expect(da.friendList).toMatchObject([{ infoCount: 1, log: [{ hasBeenSentId: '2' }] }])
  })

  test('news that come after the user has signed out change nothing', async () => {
    // Not awaited, so that the user signs out while the answer is still under way.
    const answer = receive()
    forgetUser()
    await answer
    // The empty text is what `forgetUser` leaves in place of the list. Late news must not turn it
    // into a list for a user who is gone.
    expect(da.friendList).toBe('')
  })

  test('at the start open pages are told once, when both friends and news are there', async () => {
    rows = [friend('a')]
    news = { count: 2 }
    const heard = vi.fn()
    const stop = on('friendList', heard)
    // The load and the news finish one after the other, and each alone would be a reason to tell
    // the pages.
    await Promise.all([friendsLoaded(), receive()])
    stop()
    expect(heard).toHaveBeenCalledTimes(1)
    expect(names()).toEqual(['a'])
  })

  test('a message or friend that the user deletes on another device disappears from this phone', async () => {
    rows = [friend('a', { log: [item('1'), item('2')] }), friend('b')]
    await getFriend()
    // The same function takes the id of a message or of a friend. Message "1" leaves its chat, and
    // friend "b" leaves the list.
    removeHere('1')
    removeHere('b')
    expect(da.friendList).toMatchObject([{ _id: 'a', log: [{ hasBeenSentId: '2' }] }])
  })
})

describe('a chat', () => {
  const ids = (log: LogItem[]) => log.map(({ hasBeenSentId }) => hasBeenSentId).join('')
  const log = (text: string, more: Partial<LogItem> = {}) => [...text].map((id) => item(id, more))

  // Each letter is a message: what the phone shows, what the server sends as newest, and the
  // result. The overlap decides. "abcdef" and "defg" share "def", so "abc" is kept before them.
  // "abc" and "xyz" share nothing, so messages may be missing in between, and the old ones go. In
  // "abcd" and "bd" the "c" lies between two messages that the server still has, so it was
  // deleted.
  test.each([
    ['keeps older messages before the newest', 'abcdef', 'defg', 'abcdefg'],
    ['shows no message twice', 'abdc', 'cd', 'abcd'],
    ['drops older messages if some are missing in between', 'abc', 'xyz', 'xyz'],
    ['loses messages that were deleted on another device', 'abcd', 'bd', 'abd'],
    ['is empty once another device has emptied it', 'abcd', '', ''],
  ])('an open chat %s', (_, known, newest, expected) => {
    const one = friend('a', { log: log(known) })
    // Older messages are kept for an open chat alone, so without this call the expected results
    // would differ.
    openLog(one)
    expect(ids(mergeLog(one, log(newest)))).toBe(expected)
    closeLog(one)
  })

  test('an open chat shows what the friend wrote before a message that was sent from this phone', () => {
    const at = (text: string, register_date: number) => log(text, { register_date })
    // The phone has the server's news up to 5, and "!" at 9 is its own message. What the friend
    // wrote between 5 and 9 is still unknown here.
    const one = friend('a', { up_time: 5, log: [...at('ab', 5), ...at('!', 9)] })
    openLog(one)
    // "b" is shared and lies within the known time, so nothing is missing, and "c" at 7 goes
    // before "!" at 9.
    expect(ids(mergeLog(one, [...at('b', 5), ...at('c', 7), ...at('!', 9)]))).toBe('abc!')
    // Here the shared message is "!" alone, which this phone sent itself. It does not prove that
    // nothing came between 5 and 9, so "a" and "b" are dropped.
    expect(ids(mergeLog(one, [...at('!', 9), ...at('d', 11)]))).toBe('!d')
    closeLog(one)
  })

  test('an open chat keeps its older messages when the user sends new ones, unless the phone lacks some that came in between', () => {
    const messageAt = (id: string, register_date: number) => item(id, { register_date })
    const one = friend('a', { up_time: 5, log: [messageAt('a', 4), messageAt('b', 5.002)] })
    openLog(one)
    // The last argument is the date of the message that comes before the sent one: 5.002 is "b",
    // and 7 in the next call is "1". Both are in the chat, so no gap arises and the older messages
    // stay.
    insertSent(one, messageAt('1', 7), 5.002)
    insertSent(one, messageAt('2', 8), 7)
    one.log = mergeLog(one, [messageAt('2', 8), messageAt('c', 9)])
    expect(ids(one.log)).toBe('ab12c')
    one.up_time = 9
    // The message before this one is dated 11, but the newest that the phone has is "c" at 9. So
    // it lacks at least one, and the merge below has to drop what lies before the gap.
    insertSent(one, messageAt('3', 12), 11)
    insertSent(one, messageAt('4', 13), 12)
    expect(ids(mergeLog(one, [messageAt('4', 13), messageAt('d', 14)]))).toBe('4d')
    // another device had emptied the chat before this phone sent message 5
    Object.assign(one, { up_time: 14, log: [messageAt('d', 14)] })
    // 0 says that no message came before this one, so "d", which the phone still shows, no longer
    // exists on the server.
    insertSent(one, messageAt('5', 16), 0)
    expect(ids(mergeLog(one, [messageAt('5', 16)]))).toBe('5')
    closeLog(one)
  })

  test('a sent message is shown at its place, and only once, even if the server’s answer to it came late or got lost', async () => {
    const messagesFrom = (text: string, from = 0) =>
      [...text].map((id, at) => item(id, { register_date: from + at + 1 }))
    // The server has this message at 2, but its answer got lost, so the phone still shows it at
    // the end as unsent.
    const lost = item('!', { sendCol: true })
    const one = friend('a', { log: [...messagesFrom('cdef', 3), lost] })
    addUnsent(one, lost)
    // The rows come newest first, hence the `reverse`. "!" is among them with its date, so it
    // moves from the end to its place between "a" and "b".
    vi.mocked(rowsOf).mockResolvedValueOnce(messagesFrom('a!b').reverse())
    await loadOlder(one)
    expect(ids(one.log)).toBe('a!bcdef')
    one.log = messagesFrom('cdef', 3)
    // Date 2 is older than the oldest message shown, "c" at 4. Put at the top, it would look as if
    // nothing were missing in between, so it waits until older messages are loaded.
    insertSent(one, item('!', { register_date: 2 }))
    expect(ids(one.log)).toBe('cdef')
    // the server's news may have brought the message before the answer to its sending came
    one.log = messagesFrom('!cdef', 1)
    // The message is already there with the same id, so it must not be added again.
    insertSent(one, item('!', { register_date: 2 }))
    expect(ids(one.log)).toBe('!cdef')
    // the server's answer has no `register_date` if another device has deleted the message
    insertSent(one, item('!'))
    expect(ids(one.log)).toBe('cdef')
  })

  test('the phone stores only the newest messages of a chat, however many the user has loaded', () => {
    const one = friend('a', { log: Array.from({ length: 10_000 }, (_, n) => item(`${n}`)) })
    // Reads the oldest message that is kept: of 0 to 9999 it is 9990, so 10 remain.
    expect(ids(friendToKeep(one).log.slice(0, 1))).toBe('9990')
  })

  test('a chat that is read without a network is marked as read once the server is back, except for messages that came since', async () => {
    const one = friend('a', { infoCount: 3 })
    vi.mocked(call).mockRejectedValueOnce(new CloudError('', 0))
    await markRead(one)
    // Stands for a fourth message that comes while the first request still waits to be repeated.
    one.infoCount = 4
    emit('serverIsBack')
    await vi.waitFor(() => expect(payloadsOf('ZSGC')).toHaveLength(2))
    // The repeat names the 3 messages that the user saw. The server's count no longer matches once
    // there are more, and so the new one is not marked as read there.
    expect(payloadsOf('ZSGC')[1]!.matchObj).toMatchObject({ _id: 'a', infoCount: 3 })
    expect(one.infoCount).toBe(4)
  })

  test('a repeated request leaves new messages unread, and no request is repeated after the user has signed out', async () => {
    const one = friend('a', { infoCount: 1, up_time: 5 })
    vi.mocked(call).mockRejectedValueOnce(new CloudError('', 0))
    await markRead(one)
    // the request had reached the server, which then got another message for the user
    Object.assign(one, { infoCount: 1, up_time: 9 })
    emit('serverIsBack')
    await vi.waitFor(() => expect(payloadsOf('ZSGC')).toHaveLength(2))
    expect(payloadsOf('ZSGC')[1]!.matchObj).toMatchObject({ infoCount: 1, up_time: { $lte: 5 } })
    // Lets the answer to the repeated request come in, as it is this answer that could wrongly
    // empty the count.
    await Promise.resolve()
    expect(one.infoCount).toBe(1)
    vi.mocked(call).mockRejectedValueOnce(new CloudError('', 0))
    await markRead(one)
    forgetUser()
    emit('serverIsBack')
    // Two requests from above and the failed third. A fourth would mean that the repeat outlived
    // the signing out.
    expect(payloadsOf('ZSGC')).toHaveLength(3)
  })

  test('a chat that is not open keeps only its newest messages and the unsent ones', () => {
    const one = friend('a', { log: [...log('abcdef'), item('!')] })
    addUnsent(one, item('!'))
    // The chat was never opened, so "abc" goes although "def" overlaps. "!" is not known to the
    // server but waits in the queue, so it stays, behind the newest.
    expect(ids(mergeLog(one, log('defg')))).toBe('defg!')
    // the server has the message "!", which this phone took for unsent because the answer got lost
    expect(ids(mergeLog(one, log('efg!')))).toBe('efg!')
  })
})
