/*
 * Checks that callers who flood the server can't use up the memory and time that others need. One
 * test talks to a real server over raw sockets, which can leave a request unfinished. The others
 * call one `RequestLimits` directly, so that all their requests compete for the same turns, and
 * give it work that never ends or takes a set time.
 */
import { connect, type AddressInfo } from 'node:net'
import type { FastifyReply } from 'fastify'
import { afterEach, expect, test, vi } from 'vitest'
import { VISITOR } from '#cloud/caller/caller.ts'
import type { Database } from '#cloud/store/index.ts'
import { queue } from '#cloud/store/queue.ts'
import { testServer } from '#cloud/testing.ts'
import { RequestLimits } from './requests.ts'
import { clientOf } from './client.ts'

afterEach(() => void vi.useRealTimers())

const MB = 1024 * 1024

test('a long request that never ends takes memory only for the bytes that have arrived', async () => {
  const { server, person } = await testServer()
  const authorization = `Bearer ${(await person('somebody')).token}`
  const address = await server.listen({ port: 0, host: '127.0.0.1' })
  const { port } = server.server.address() as AddressInfo
  const unfinished = (bytes: number) => {
    const socket = connect(port, '127.0.0.1').on('error', () => {})
    socket.write('POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\ncontent-type: application/json\r\n')
    socket.write(`authorization: ${authorization}\r\ncontent-length: ${8 * MB}\r\n\r\n${'['.repeat(bytes)}`)
    return socket
  }
  const ask = async (more: string) => {
    const body = JSON.stringify({ tbname: 'T_config', M_action: 'ChaXun', more })
    const headers = { 'content-type': 'application/json', authorization }
    return (await fetch(`${address}/fn/ZSGC`, { method: 'POST', headers, body })).status
  }
  const long = 'x'.repeat(100_000)
  // Together these announce 640 MB, above the 256 MB for all arriving bytes. If `content-length`
  // counted instead of the one byte sent, the request below would have to wait.
  const silent = Array.from({ length: 80 }, () => unfinished(1))
  // 413: the request has come in whole, but it is too long for a query
  expect(await ask(long)).toBe(413)
  // 35 MB from one network exceed its 32 MB, so the next long request has to wait.
  const full = Array.from({ length: 5 }, () => unfinished(7 * MB))
  // True if no answer comes within 500 ms. It is polled because the bytes sent above take a while
  // to arrive.
  const isHeldUp = () =>
    Promise.race([ask(long).then(() => false), new Promise((resolve) => setTimeout(resolve, 500, true))])
  await expect.poll(isHeldUp).toBe(true)
  expect(await ask('')).toBe(200)
  for (const socket of full) socket.destroy()
  await expect.poll(() => ask(long)).toBe(413)
  for (const socket of silent) socket.destroy()
  await server.close()
})

const trial = { uid: 'trial', isTrial: true }
const worker = { uid: 'worker', isTrial: false }

/**
 * A `concurrency` of 1 gives all strangers together one turn, 20 gives them five. An empty `raw`
 * is enough, since answers this short don't wait for memory.
 */
function limitedRequests(concurrency = 1) {
  const limits = new RequestLimits({ concurrency } as Database)
  const reply = { raw: {}, type: () => ({ send: (text: string) => text }) } as unknown as FastifyReply
  return (who: typeof trial, name: string, work: (endTurn: () => void) => Promise<unknown>, address = '10.0.0.1') =>
    limits.answer(clientOf(who, address, name), reply, work)
}
const neverAnswer = () => new Promise(() => {})
const answerAtOnce = async () => 'in'

test('users can sign in and work even if the trial account keeps the server busy and the text message service does not answer', async () => {
  const request = limitedRequests()
  // the user who signs in below is in the first of these 20 networks
  for (let network = 1; network <= 20; network++) void request(trial, 'ZSGC', neverAnswer, `10.0.0.${network}`)
  for (let codes = 0; codes < 6; codes++)
    void request(VISITOR, 'post_duanxin', (endTurn) => {
      // Also ends the caller's unanswered request, so these six from one address don't block the
      // sign-in below.
      endTurn()
      return neverAnswer()
    })
  expect(await request(VISITOR, 'user-center', answerAtOnce)).toBe('"in"')
  expect(await request(worker, 'ZSGC', answerAtOnce)).toBe('"in"')
})

// With one turn, 500 ms of work and 1500 ms of rest let strangers begin at 0, 2000, 4000, 6000 and
// 8000 ms. With five turns, 2000 ms of work and 6000 ms of rest let five begin at 0 and five at
// 8000. After 60 seconds of work, the rest is cut from 180 seconds to 10.
test.each<[string, { took: number; concurrency?: number; workerTook?: number; until?: number }, number]>([
  ['can use the server for only a quarter of the time', { took: 500 }, 5],
  ['can use a PostgreSQL server for only a quarter of the time', { concurrency: 20, took: 2000 }, 10],
  [
    'wait ten seconds at most after the connection to the database was lost',
    { concurrency: 20, took: 60_000, until: 71_000 },
    10,
  ],
  ['do not have to wait between short requests', { took: 50 }, 20],
  [
    'do not have to wait between short requests, even if the work of a user has delayed the first one',
    { took: 50, workerTook: 950 },
    20,
  ],
])('strangers with many addresses %s', async (_, { concurrency = 1, took, workerTook = 0, until = 9000 }, expected) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const [request, inQueue] = [limitedRequests(concurrency), concurrency > 1 ? <T>(work: () => T) => work() : queue()]
  const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
  let begun = 0
  // Has to be first in the queue: then the first stranger waits 950 ms for it, though his own work
  // takes 50.
  void request(worker, 'ZSGC', () => inQueue(() => pause(workerTook)))
  for (let network = 1; network <= 20; network++)
    void request(trial, 'ZSGC', () => (begun++, inQueue(() => pause(took))), `10.0.0.${network}`)
  await vi.advanceTimersByTimeAsync(until)
  expect(begun).toBe(expected)
})
