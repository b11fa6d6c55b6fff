import { beforeEach, expect, test, vi } from 'vitest'
import { emit, on } from '#app/kit/bus.ts'
import { call, lose } from '#app/kit/cloud.ts'
import { connect } from '#app/kit/socket.ts'
import type { Reports } from '#app/kit/socket.ts'
import { da } from '#app/common/data/da.ts'
import { request } from '#app/common/request/request.ts'
import { heardOfChange, heardOfRemoval, receive } from './friends.ts'
import { hurry } from './patience.ts'
import { closeSock, linkGoEasy, sendMessage } from './socket.ts'
import { Audio } from './sounds.ts'

vi.mock('#app/kit/cloud.ts', async (original) => ({
  ...(await original<object>()),
  call: vi.fn(async () => ({ ticket: 't' })),
}))
vi.mock('#app/kit/socket.ts', () => ({ connect: vi.fn() }))
vi.mock('./chat.ts', () => ({ sendUnsent: vi.fn() }))
vi.mock('./friends.ts', () => ({
  receive: vi.fn(async () => {}),
  heardOfChange: vi.fn(),
  heardOfRemoval: vi.fn(),
}))
vi.mock('#app/common/request/phone.ts', () => ({ getNetwork: () => {} }))
vi.mock('#app/common/request/request.ts', () => ({ request: vi.fn(async () => true) }))
vi.mock('./sounds.ts', () => ({ Audio: vi.fn() }))

const line = { send: vi.fn(async () => {}), close: vi.fn() }
let reports: Reports

beforeEach(async () => {
  vi.useFakeTimers()
  closeSock()
  vi.clearAllMocks()
  vi.mocked(connect).mockImplementation((_address, _protocol, given) => {
    reports = given
    return line
  })
  Object.assign(da, { uid: 'me', sockOk: true, sysInfo: { model: 'H5', platform: 'HTML' } })
  da.friendList = [
    { nickname_fid: 'friend', state: '1', log: [{ hasBeenSentId: 'send1', sendCol: 1 }] },
    { nickname_fid: 'blocked', state: '4' },
  ]
  await linkGoEasy()
  reports.open()
})

test('one line is open at a time, and comes back after a loss', async () => {
  expect(connect).toHaveBeenCalledWith('/socket?ticket=t', 'me|H5|HTML|', expect.anything())
  // what came while it was down has brought no notice
  expect(receive).toHaveBeenCalledTimes(1)
  expect(await linkGoEasy()).toBe(false)
  reports.close()
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(2)
  reports.open()
  closeSock()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(connect).toHaveBeenCalledTimes(2)
})

test.each([
  // at the start, and after 5, 15, 35 and 75 seconds
  ['away', 0, 5],
  ['in trouble', 500, 5],
  ['too busy', 429, 5],
  ['sure that nobody is signed in', 401, 2],
])('while the server is %s it is asked ever more seldom, or no more', async (_, status, times) => {
  vi.mocked(call).mockRejectedValue(Object.assign(new Error(), { status }))
  reports.close()
  await vi.advanceTimersByTimeAsync(75_000)
  expect(call).toHaveBeenCalledTimes(times)
  vi.mocked(call).mockResolvedValue({ ticket: 't' })
})

test('whoever can write again can also hear again: any sign of the server opens the line', async () => {
  vi.mocked(call).mockRejectedValue(Object.assign(new Error(), { status: 0 }))
  reports.close()
  await vi.advanceTimersByTimeAsync(76_000)
  vi.mocked(call).mockResolvedValue({ ticket: 't' })
  vi.mocked(connect).mockClear()
  hurry()
  await vi.advanceTimersByTimeAsync(0)
  expect(connect).toHaveBeenCalledTimes(1)
  // on a weak line that may get lost, too
  reports.close()
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(2)
})

test('who was often in reach meanwhile, and is not spoken to any more, hears again soon', async () => {
  vi.mocked(call).mockRejectedValue(Object.assign(new Error(), { status: 0 }))
  reports.close()
  for (let sign = 0; sign < 5; sign++) {
    hurry()
    await vi.advanceTimersByTimeAsync(0)
  }
  vi.mocked(call).mockResolvedValue({ ticket: 't' })
  vi.mocked(connect).mockClear()
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(1)
})

test('a question that nobody answers keeps the line closed for no minute', async () => {
  vi.mocked(call).mockImplementationOnce(() => new Promise(() => {}))
  closeSock()
  vi.mocked(connect).mockClear()
  void linkGoEasy()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connect).toHaveBeenCalledTimes(1)
})

test.each([
  ['nobody can be reached hears later', lose, 1],
  ['nobody is signed in has no line', () => {}, 0],
])('whoever opens the app while %s', async (_, meanwhile, lines) => {
  vi.stubGlobal('fetch', async () => new Response())
  closeSock()
  vi.mocked(connect).mockClear()
  vi.mocked(request).mockImplementationOnce(async () => {
    meanwhile()
    return false
  })
  void linkGoEasy()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connect).toHaveBeenCalledTimes(lines)
  vi.unstubAllGlobals()
})

test('a line that dies in silence is replaced, though nobody touches the phone', async () => {
  await vi.advanceTimersByTimeAsync(40_000)
  expect(line.close).toHaveBeenCalledTimes(1)
  expect(connect).toHaveBeenCalledTimes(2)
})

test.each([
  ['refused', () => reports.error()],
  ['cut at once', () => reports.open()],
])('a line that is %s, while requests get through, is no reason to ask without end', async (_, begins) => {
  vi.mocked(receive).mockImplementation(async () => void setTimeout(hurry, 50))
  reports.close()
  vi.mocked(connect).mockClear()
  vi.mocked(connect).mockImplementation((_address, _protocol, given) => {
    reports = given
    setTimeout(() => {
      begins()
      given.close()
    }, 50)
    return line
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(vi.mocked(connect).mock.calls.length).toBeLessThan(13)
  vi.mocked(receive).mockResolvedValue()
})

test('whoever signs in while the line of the one before is on its way has one', async () => {
  let answer = (_ticket: object) => {}
  vi.mocked(call).mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  closeSock()
  void linkGoEasy()
  await vi.advanceTimersByTimeAsync(0)
  da.uid = 'other'
  void linkGoEasy()
  vi.mocked(connect).mockClear()
  answer({ ticket: 'old' })
  await vi.advanceTimersByTimeAsync(0)
  expect(vi.mocked(connect).mock.calls).toEqual([['/socket?ticket=t', 'other|H5|HTML|', expect.anything()]])
})

test('after an outage a line that only looks open is replaced', async () => {
  vi.mocked(receive).mockClear()
  vi.advanceTimersByTime(1)
  emit('inReach')
  expect(line.send).toHaveBeenCalledWith('1')
  expect(receive).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(5000)
  expect(connect).toHaveBeenCalledTimes(2)
})

test('whoever comes back to the app sees at once what has come, also over a dead line', () => {
  vi.mocked(receive).mockClear()
  emit('inSight')
  expect(receive).toHaveBeenCalledTimes(1)
})

test('each notice has its own receiver; without a line it is left to what is stored', async () => {
  da.sock.recID = 'somebody|||'
  await sendMessage({ message: 'job', recID: 'pc|PC-1|WINDOWS|print' })
  await sendMessage({ message: 'send1' })
  expect(line.send.mock.calls.flat()).toEqual(['pc|PC-1|WINDOWS|print€job', 'somebody|||€send1'])
  expect(await sendMessage({ message: ' ' })).toBeUndefined()
  reports.close()
  const late = { message: 'job' }
  expect(await sendMessage(late)).toBe(true)
  expect(late.message).toBe('')
  expect(line.send).toHaveBeenCalledTimes(2)
})

test.each([
  ['a friend', ['friend|€a', 'friend|€b'], { looks: 1, sounds: 0 }],
  ['somebody unknown', ['other|€a'], { looks: 1, sounds: 1 }],
  ['somebody blocked', ['blocked|€a'], { looks: 0, sounds: 0 }],
  ['somebody blocked before a friend', ['blocked|€a', 'friend|€b'], { looks: 1, sounds: 0 }],
  ['a number too small for a port', ['1000'], { looks: 1, sounds: 1 }],
])('notices from %s', (_, frames, { looks, sounds }) => {
  vi.mocked(receive).mockClear()
  frames.forEach((frame) => reports.message(frame))
  vi.advanceTimersByTime(500)
  expect(receive).toHaveBeenCalledTimes(looks)
  expect(Audio).toHaveBeenCalledTimes(sounds)
})

test('the user’s own devices tell each other what has changed', () => {
  vi.mocked(receive).mockClear()
  for (const frame of ['me|chats€7', 'me|gone€send1']) reports.message(frame)
  vi.advanceTimersByTime(500)
  expect(heardOfChange).toHaveBeenCalledWith(7)
  expect(heardOfRemoval).toHaveBeenCalledWith('send1')
  expect(receive).not.toHaveBeenCalled()
})

test('a receipt marks the message as arrived, a port says that the line is alive', () => {
  const heard = vi.fn()
  const stop = on('ping', heard)
  reports.message('sendMsgCallBack_send1_friend')
  reports.message('sendMsgCallBack_nothing_nobody')
  reports.message('51234')
  stop()
  expect(da.friendList && da.friendList[0]!.log[0].sendCol).toBeNull()
  expect(heard).toHaveBeenCalledWith({ result: true, msg: 'ping消息', data: '51234' })
  expect(heard).toHaveBeenCalledTimes(1)
})
