/** Measures the slowest sign-in and the slowest search while strangers or slow text messages keep the server busy. */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { openSession } from '#cloud/account/session.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { fillSales, sales, slowQueries } from '../bench-shared/slow-queries.ts'
import { longestWaitOf } from '../bench-shared/longest-wait.ts'
import { send } from '../bench-shared/send.js'
import { ms } from '../bench-shared/times.ts'

/** Of all requests that a stranger may send, this one makes others wait longest. */
const body = slowQueries['sums of many terms']!
const DURATION = 15_000

await onBothDatabases(async ({ name, db, settings, listen }) => {
  await fillSales(db)
  const service = createServer((_, reply) => void setTimeout(() => reply.end(), DURATION)).listen(0, '127.0.0.1')
  await once(service, 'listening')
  settings.smsUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  const { administrator, demo } = settings
  const [{ token }, { token: demoToken }] = [await openSession(db, administrator.id), await openSession(db, demo.id)]
  const port = await listen()

  /** Stranger number `at` sends a request from his own address, and hangs up at the `signal`. */
  const ask = (at: number, name: string, body: object, signal: AbortSignal) =>
    send({ port, token: demoToken, localAddress: `127.0.1.${at + 1}`, signal }, name, body).catch(() => {})

  const all = (count: number, work: (at: number) => Promise<unknown>) =>
    Promise.all(Array.from({ length: count }, (_, at) => work(at)))
  const askAll = async (at: number) => {
    const end = AbortSignal.timeout(DURATION)
    while (!end.aborted) await ask(at, 'ZSGC', body, end)
  }
  const guess = async (at: number) => {
    const end = AbortSignal.timeout(DURATION)
    for (let next = 0; !end.aborted; next++) {
      const params = { username: `1320000${1000 + next}`, password: 'guessed' }
      await ask(at, 'user-center', { action: 'login', params }, end)
    }
  }
  const askForCode = (at: number) =>
    ask(at, 'post_duanxin', { mobile: `1310000000${at}` }, AbortSignal.timeout(2 * DURATION))
  const meanwhile: Record<string, () => Promise<unknown>> = {
    'nothing else': () => new Promise((resolve) => setTimeout(resolve, DURATION)),
    'three text messages that come late': () => all(3, askForCode),
    'slow queries from one address': () => askAll(0),
    'slow queries from 20 addresses': () => all(20, askAll),
    'guessed passwords from 20 addresses': () => all(20, guess),
  }

  const { username, password } = administrator
  const signIn = {
    port,
    functionName: 'user-center',
    body: { action: 'login', params: { username, password } },
    every: 2000,
  }
  // this user searches only once a second: after a costly search the server lets others go first for a while
  const search = { ...sales.matchObj, supplier: { $regex: '客户 99' } }
  const atWork = { port, token, body: { ...sales, M_action: 'ChaXunCount', matchObj: search }, every: 1000 }
  for (const [what, work] of Object.entries(meanwhile)) {
    let longest = 0
    const wait = await longestWaitOf(atWork, async () => (longest = await longestWaitOf(signIn, work)))
    console.log(
      `${name}${what.padEnd(38)}a sign-in takes ${ms(longest).padStart(9)}, a search takes ${ms(wait).padStart(8)}`,
    )
  }
  service.close()
})
