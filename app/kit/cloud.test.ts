/*
 * Checks when a lost request is sent again and when whole work is repeated. The fake fetch takes
 * one entry of `turns` for each request other than HEAD. HEAD succeeds at once, so the server
 * counts as back after a single wait. The timers are fake, and the tests move them on by hand.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { on } from './bus.ts'
import { call, repeatUntilAnswered } from './cloud.ts'

vi.mock('./storage.ts', () => ({ getStorage: () => '' }))

const answer = (status: number, reply: unknown = {}) => new Response(JSON.stringify(reply), { status })
const lost = () => Promise.reject(new TypeError('Failed to fetch'))

/** The network's reply to each call in turn. A request that only asks whether the server is there (HEAD) succeeds. */
let turns: (() => unknown)[] = []
const fetched = vi.fn(async (_address: string, { method }: RequestInit = {}) =>
  method === 'HEAD' ? new Response() : turns.shift()!(),
)

beforeAll(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', fetched)
})
afterAll(() => void vi.useRealTimers())

const read = { tbname: 'T_group', M_action: 'ChaXun' }

test('a lost request is sent again if it only reads, or if the caller says that a repetition does no harm', async () => {
  turns = [lost, () => answer(200, { code: 200 })]
  expect(await call('ZSGC', read)).toEqual({ code: 200 })
  turns = [lost]
  const addition = { ...read, M_action: 'TianJia' }
  await expect(call('ZSGC', addition)).rejects.toMatchObject({ status: 0 })
  turns = [lost, () => answer(200, { code: 200 })]
  expect(await call('ZSGC', addition, { isRepeatable: true })).toEqual({ code: 200 })
})

test.each([500, 504])('work to which the server answers %i is done again until it succeeds', async (status) => {
  const back = vi.fn()
  on('serverIsBack', back)
  // A status above 499 raises the count of losses, by which repeatUntilAnswered knows that it may
  // try again.
  turns = [() => answer(status), () => answer(status), () => answer(200, { code: 200 })]
  const done = repeatUntilAnswered(() => call('ZSGC', read))
  // A minute is ample for two waits, which start at 500 ms and never exceed ten seconds.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await done).toEqual({ code: 200 })
  expect(back).toHaveBeenCalled()
})

test('work that the server refuses is not done again', async () => {
  // A 403 leaves the count of losses as it was, so the error goes straight to the caller.
  turns = [() => answer(403, { msg: '权限不足' })]
  await expect(repeatUntilAnswered(() => call('ZSGC', read))).rejects.toThrow('权限不足')
})
