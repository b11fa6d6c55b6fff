/*
 * Drives the connection of socket.ts with a fake clock and a fake `connect`, and counts what the
 * phone does in a given time. The fake keeps the handlers it is given in `reports`, and a test
 * calls these to open or close the connection or to deliver a frame. The setup before each test
 * leaves the phone signed in with one open connection, so that a count often starts at one. The
 * code of retry.ts runs for real, so its time limit shapes the expected times too. Variables of
 * socket.ts, such as the current pause, outlive a test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { emit, on } from '#app/kit/bus.ts'
import { call, noteServerLost } from '#app/kit/cloud.ts'
import { connect } from '#app/kit/socket.ts'
import type { Reports } from '#app/kit/socket.ts'
import { da } from '#app/common/data/da.ts'
import { request } from '#app/common/request/request.ts'
import { fetchChange, receive, removeHere } from './friends.ts'
import { retryNow } from './retry.ts'
import { closeSock, linkGoEasy, sendMessage } from './socket.ts'
import { Audio } from './sounds.ts'

// Only `call` is replaced: socket.ts and retry.ts still need the real `repeatUntilAnswered`,
// `CloudError` and `isRefused`.
vi.mock('#app/kit/cloud.ts', async (original) => ({
  ...(await original<object>()),
  call: vi.fn(async () => ({ ticket: 't' })),
}))
vi.mock('#app/kit/socket.ts', () => ({ connect: vi.fn() }))
vi.mock('./chat.ts', () => ({ sendUnsent: vi.fn() }))
vi.mock('./friends.ts', () => ({
  receive: vi.fn(async () => {}),
  fetchChange: vi.fn(),
  removeHere: vi.fn(),
}))
vi.mock('#app/common/request/phone.ts', () => ({ getNetwork: () => {} }))
vi.mock('#app/common/request/request.ts', () => ({ request: vi.fn(async () => true) }))
vi.mock('./sounds.ts', () => ({ Audio: vi.fn() }))

/**
 * Each `connect` returns this same object, so `socket !== connection` in socket.ts can't tell a
 * new connection from the old one here, and the counts of `send` and `close` add up over all
 * connections of a test.
 */
const connection = { send: vi.fn(async () => {}), close: vi.fn() }
let reports: Reports

beforeEach(async () => {
  vi.useFakeTimers()
  // Also raises `losses`, so a reopening that an earlier test left waiting does nothing. It comes
  // before the mocks are cleared, so that its `close` isn't counted.
  closeSock()
  vi.clearAllMocks()
  vi.mocked(connect).mockImplementation((_address, _protocol, given) => {
    reports = given
    return connection
  })
  Object.assign(da, { uid: 'me', sockOk: true, sysInfo: { model: 'H5', platform: 'HTML' } })
  // Made anew for each test, since a delivery report changes `sendCol` in it.
  da.friendList = [
    { nickname_fid: 'friend', state: '1', log: [{ hasBeenSentId: 'send1', sendCol: 1 }] },
    { nickname_fid: 'blocked', state: '4' },
  ]
  await linkGoEasy()
  // The fake `connect` opens nothing by itself: the phone counts as connected only after this
  // call.
  reports.open()
})

test('a phone has one connection, and opens it again when it was lost', async () => {
  expect(connect).toHaveBeenCalledWith('/socket?ticket=t', 'me|H5|HTML|', expect.anything())
  expect(receive).toHaveBeenCalledTimes(1)
  expect(await linkGoEasy()).toBe(false)
  reports.close()
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(2)
  reports.open()
  // Closing on purpose plans no reopening, so even a minute later there is no third connection.
  closeSock()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(connect).toHaveBeenCalledTimes(2)
})

test.each([
  // five times: at the start, and after 5, 15, 35 and 75 seconds
  ['out of reach', 0, 5],
  ['in trouble', 500, 5],
  ['too busy', 429, 5],
  ['refusing a user who is signed out', 401, 2],
])('while the server is %s the phone asks it ever more seldom, or not again', async (_, status, times) => {
  vi.mocked(call).mockRejectedValue(Object.assign(new Error(), { status }))
  reports.close()
  await vi.advanceTimersByTimeAsync(75_000)
  // The ticket request of the setup counts too. With 401 the second request, after the first
  // pause, is the last one, since `openAnew` plans no further try for a user who is signed out.
  expect(call).toHaveBeenCalledTimes(times)
  // Clearing the mocks before the next test forgets the calls but keeps the rejection, so the good
  // answer is put back here.
  vi.mocked(call).mockResolvedValue({ ticket: 't' })
})

test('as soon as the server answers any request, the connection is opened again', async () => {
  vi.mocked(call).mockRejectedValue(Object.assign(new Error(), { status: 0 }))
  reports.close()
  // By now the pauses have grown, and the phone is in the middle of a long one.
  await vi.advanceTimersByTimeAsync(76_000)
  vi.mocked(call).mockResolvedValue({ ticket: 't' })
  vi.mocked(connect).mockClear()
  retryNow()
  await vi.advanceTimersByTimeAsync(0)
  expect(connect).toHaveBeenCalledTimes(1)
  // in a weak network the connection may get lost once more
  reports.close()
  // The pause is back at its first length, five seconds, and doesn't go on from the length it had
  // reached.
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(2)
})

test('a connection that fails several times, though other requests are answered, is soon tried again', async () => {
  vi.mocked(call).mockRejectedValue(Object.assign(new Error(), { status: 0 }))
  // The clock has not moved since `open`, so this connection counts as cut at once: the pause
  // lasts its full five seconds, and the calls of `retryNow` below can't end it.
  reports.close()
  for (let answers = 0; answers < 5; answers++) {
    retryNow()
    await vi.advanceTimersByTimeAsync(0)
  }
  vi.mocked(call).mockResolvedValue({ ticket: 't' })
  vi.mocked(connect).mockClear()
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(1)
})

test('a request that is never answered delays the connection for seconds, not for a minute', async () => {
  vi.mocked(call).mockImplementationOnce(() => new Promise(() => {}))
  closeSock()
  vi.mocked(connect).mockClear()
  void linkGoEasy()
  // The ticket request is given up after 15 seconds, and the next try follows after the first
  // pause of 5 seconds: 15 + 5 = 20.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connect).toHaveBeenCalledTimes(1)
})

test.each([
  ['without a network connects later', noteServerLost, 1],
  ['without a sign-in does not connect', () => {}, 0],
])('an app that is opened %s', async (_, meanwhile, times) => {
  vi.stubGlobal('fetch', async () => new Response())
  closeSock()
  vi.mocked(connect).mockClear()
  // Only the first sign-in fails; a repeated one gets the usual `true`. It is repeated where the
  // server was noted as lost meanwhile.
  vi.mocked(request).mockImplementationOnce(async () => {
    meanwhile()
    return false
  })
  void linkGoEasy()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connect).toHaveBeenCalledTimes(times)
  vi.unstubAllGlobals()
})

test('a connection that dies without a word is replaced, though the user does not touch his phone', async () => {
  // The heartbeat asks after 30 seconds and waits 5 more for an answer, so the connection is
  // replaced after 35. The next heartbeat is not due before the test ends.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(connection.close).toHaveBeenCalledTimes(1)
  expect(connect).toHaveBeenCalledTimes(2)
})

test.each([
  ['refuses', () => reports.error()],
  ['soon cuts', () => reports.open()],
])('if a network %s the connection, but lets requests through, the phone pauses between tries', async (_, begins) => {
  // Each fetch of messages leads to an answer 50 ms later, which would end a pause made by
  // `waitForServer`.
  vi.mocked(receive).mockImplementation(async () => void setTimeout(retryNow, 50))
  reports.close()
  vi.mocked(connect).mockClear()
  vi.mocked(connect).mockImplementation((_address, _protocol, given) => {
    reports = given
    setTimeout(() => {
      begins()
      given.close()
    }, 50)
    return connection
  })
  await vi.advanceTimersByTimeAsync(60_000)
  // A connection that opens sets the pause back to 5 seconds. With the 50 ms until it is cut, a
  // round takes 5.05 seconds, which makes 11 tries in this minute. If answers could end the pause,
  // a round would take about a tenth of a second.
  expect(vi.mocked(connect).mock.calls.length).toBeLessThan(13)
  vi.mocked(receive).mockResolvedValue()
})

test('if another user signs in while the phone is connecting, only the new user gets a connection', async () => {
  let answer = (_ticket: object) => {}
  vi.mocked(call).mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  closeSock()
  void linkGoEasy()
  // Lets the first attempt read the user id and ask for its ticket before the other user signs in.
  await vi.advanceTimersByTimeAsync(0)
  da.uid = 'other'
  // Joins the attempt that is already running. When the old ticket comes, that attempt sees the
  // new user id, drops the ticket and asks for another.
  void linkGoEasy()
  vi.mocked(connect).mockClear()
  answer({ ticket: 'old' })
  await vi.advanceTimersByTimeAsync(0)
  expect(vi.mocked(connect).mock.calls).toEqual([['/socket?ticket=t', 'other|H5|HTML|', expect.anything()]])
})

test('after an outage a connection that only looks open is replaced', async () => {
  vi.mocked(receive).mockClear()
  // Without this millisecond the question would have the same time as the opening, which counts as
  // an answer, and `ping` would keep the connection.
  vi.advanceTimersByTime(1)
  emit('serverIsBack')
  expect(connection.send).toHaveBeenCalledWith('1')
  expect(receive).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(2)
})

test('a user who comes back to the app sees new messages at once, also where the connection has died', () => {
  vi.mocked(receive).mockClear()
  emit('appInFront')
  expect(receive).toHaveBeenCalledTimes(1)
})

test('each print order is announced to its own receiver, but not while the phone has no connection', async () => {
  da.sock.recID = 'somebody|||'
  await sendMessage({ message: 'job', recID: 'pc|PC-1|WINDOWS|print' })
  await sendMessage({ message: 'send1' })
  expect(connection.send.mock.calls.flat()).toEqual(['pc|PC-1|WINDOWS|print€job', 'somebody|||€send1'])
  expect(await sendMessage({ message: ' ' })).toBeUndefined()
  reports.close()
  const late = { message: 'job' }
  expect(await sendMessage(late)).toBe(true)
  // The caller's own object is emptied, though the result is `true` as after a real sending.
  expect(late.message).toBe('')
  expect(connection.send).toHaveBeenCalledTimes(2)
})

// Two notices from a friend within the waiting time cost one fetch. A blocked sender is dropped
// before the waiting starts, so he can't hold up the friend who comes after him. The bare "1000"
// is too low to be passed on as a ping, and is read as the name of a sender.
test.each([
  ['a friend', ['friend|€a', 'friend|€b'], { fetches: 1, sounds: 0 }],
  ['a stranger', ['other|€a'], { fetches: 1, sounds: 1 }],
  ['a blocked friend', ['blocked|€a'], { fetches: 0, sounds: 0 }],
  ['a blocked friend and then one who is not blocked', ['blocked|€a', 'friend|€b'], { fetches: 1, sounds: 0 }],
  ['a sender named "1000"', ['1000'], { fetches: 1, sounds: 1 }],
])('a notice from %s fetches new messages, unless he is blocked', (_, frames, { fetches, sounds }) => {
  vi.mocked(receive).mockClear()
  frames.forEach((frame) => reports.message(frame))
  // Ends the waiting time. Otherwise `willFetch` would stay true, and the next row would fetch
  // nothing.
  vi.advanceTimersByTime(500)
  expect(receive).toHaveBeenCalledTimes(fetches)
  expect(Audio).toHaveBeenCalledTimes(sounds)
})

test('what the user changes or deletes on one device changes on the others', () => {
  vi.mocked(receive).mockClear()
  for (const frame of ['me|chats€7', 'me|gone€send1']) reports.message(frame)
  // Notices from the user's own devices wait as long, but each by itself, so both take effect.
  vi.advanceTimersByTime(500)
  expect(fetchChange).toHaveBeenCalledWith(7)
  expect(removeHere).toHaveBeenCalledWith('send1')
  expect(receive).not.toHaveBeenCalled()
})

test('a message that has reached the friend is no longer shown as being sent', () => {
  const heard = vi.fn()
  const stop = on('ping', heard)
  reports.message('sendMsgCallBack_send1_friend')
  // A report for an unknown friend changes nothing and throws nothing.
  reports.message('sendMsgCallBack_nothing_nobody')
  reports.message('51234')
  stop()
  expect(da.friendList && da.friendList[0]!.log[0].sendCol).toBeNull()
  expect(heard).toHaveBeenCalledWith({ result: true, msg: 'ping消息', data: '51234' })
  expect(heard).toHaveBeenCalledTimes(1)
})
