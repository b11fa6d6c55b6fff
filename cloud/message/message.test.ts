/*
 * Connects real web sockets to two servers that share one database, and checks which devices hear
 * which texts. A person's token is exchanged for a ticket over HTTP, the ticket opens the socket,
 * and from then on `heard` collects what arrives. Notices travel through the database, so a device
 * on `there` must also hear what a request to `here` has caused. Most sockets stay open after
 * their test, so a later notice reaches older devices too, and a test looks at the `heard` of its
 * own devices.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { TEXT } from '#model/chat.ts'
import { turnClock } from '#model/clock.ts'
import { createServer } from '#cloud/server.ts'
import { sql } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

type World = Awaited<ReturnType<typeof testServer>>
type Person = Awaited<ReturnType<World['person']>>

let world: World
let boss: Person, clerk: Person, stranger: Person
let firm: string
/** Two server processes on one database. */
let here: string, there: string

beforeAll(async () => {
  world = await testServer()
  ;[boss, clerk, stranger] = [await world.person('boss'), await world.person('clerk'), await world.person('stranger')]
  firm = await world.foundCompany(boss, '甲公司')
  await world.employ(boss, firm, clerk)
  const second = await createServer(world.db, world.settings)
  const listen = (server: typeof second) => server.listen({ port: 0, host: '127.0.0.1' })
  ;[here, there] = [await listen(world.server), await listen(second)]
  // Registered inside `beforeAll` because `second` is known only here.
  afterAll(async () => {
    await second.close()
    await world.server.close()
  })
})

const ticketOf = async ({ token }: Person) => (await world.post('ticket', {}, token)).body.ticket as string

async function connect(address: string, ticket: string, device = 'H5|HTML') {
  const url = `${address.replace('http', 'ws')}/socket?ticket=${ticket}`
  // The server skips the first part of the protocol and takes the user from the ticket, so any
  // text will do there. The default device becomes terminal `H5` on platform `HTML`.
  const socket = new WebSocket(url, [`unchecked-id|${device}|`])
  // A text of four or more digits, such as 50123, counts as the port and is dropped; the one-digit
  // answer to a ping is kept.
  const heard: string[] = []
  // the server first sends the port of the connection, which these tests leave out
  socket.on('message', (data) => /^\d{4,}$/.test(String(data)) || heard.push(String(data)))
  const closed = new Promise((resolve) => socket.on('close', resolve))
  // Resolves in both cases, with undefined or with the error's text, so that a test can examine a
  // refusal without catching it.
  const refused = await new Promise((resolve) => {
    socket.on('open', () => resolve(undefined))
    socket.on('error', (error) => resolve(error.message))
  })
  return { socket, heard, refused, closed, send: (text: string) => socket.send(text) }
}

const deviceOf = async (who: Person, address = here, device?: string) => connect(address, await ticketOf(who), device)

/**
 * With the device `|` both terminal and platform are empty, which in a notice would stand for all
 * of the clerk's devices.
 */
const toClerk = (device: string, kind: string, payload: string) => `${clerk.uid}|${device}|${kind}€${payload}`

test('a device connects with the protocol that it proposes, and gets its pings back', async () => {
  const device = await deviceOf(boss)
  expect(device.socket.protocol).toBe('unchecked-id|H5|HTML|')
  device.send('1')
  await expect.poll(() => device.heard).toEqual(['1'])
})

describe('tickets', () => {
  // The rows hold functions because the table is built before `beforeAll` has started a server
  // that could give tickets.
  test.each([
    ['without a ticket', async () => ''],
    ['with the token in place of a ticket', async () => clerk.token],
    [
      'with a ticket that was changed to another user’s id',
      async () => (await ticketOf(clerk)).replace(clerk.uid, boss.uid),
    ],
    [
      'with a ticket older than a minute',
      async () => {
        const ticket = await ticketOf(clerk)
        // The ticket has to be fetched before the clock moves; it is then 61 seconds old, one
        // second past its minute.
        turnClock(Date.now() + 61_000)
        return ticket
      },
    ],
  ])('no device connects %s', async (_, ticket) => {
    expect((await connect(here, await ticket())).refused).toContain('401')
    turnClock()
  })

  test('the server gives a visitor no ticket', async () => {
    expect((await world.post('ticket', {})).status).toBe(401)
  })
})

test('all devices of the receiver get the notice of a message, on any server process, and the sender gets a receipt', async () => {
  const sender = await deviceOf(boss)
  const devices = [await deviceOf(clerk), await deviceOf(clerk, there)]
  const other = await deviceOf(stranger, there)
  await boss.ask('T_friend', 'TianJia', { contentObj: { nickname_fid: clerk.uid, state: '1' } })
  const item = { hasBeenSentId: 'send1a', content: '你好', contentType: TEXT, createTime: 1 }
  expect((await world.post('sendChat', { receiver: clerk.uid, item }, boss.token)).status).toBe(200)
  for (const { heard } of devices) await expect.poll(() => heard).toContain(`${boss.uid}|€send1a`)
  // Both servers reach a device of the clerk and both send the receipt, so the sender may hear it
  // twice. That is why this asks whether the text is contained, not for an exact list.
  await expect.poll(() => sender.heard).toContain(`sendMsgCallBack_send1a_${clerk.uid}`)
  expect(other.heard).toEqual([])
})

test('when the notice of a message gets lost, the sender’s second try brings it', async () => {
  const device = await deviceOf(clerk, there)
  await boss.ask('T_friend', 'TianJia', { contentObj: { nickname_fid: clerk.uid, state: '1' } })
  const item = { hasBeenSentId: 'send2b', content: '你好', contentType: TEXT, createTime: 1 }
  const send = () => world.post('sendChat', { receiver: clerk.uid, item }, boss.token)
  // Fails just the next call; later calls go to the real `notify` again. The second try sends the
  // same `hasBeenSentId`, and the exact list below shows that the device hears of the message
  // once.
  vi.spyOn(world.db, 'notify').mockRejectedValueOnce(new Error('no connection is free'))
  expect((await send()).status).toBe(500)
  expect((await send()).status).toBe(200)
  await expect.poll(() => device.heard).toEqual([`${boss.uid}|€send2b`])
})

test('a user can’t make other phones ring: only the server sends notices of messages', async () => {
  const [sender, other] = [await deviceOf(stranger), await deviceOf(clerk)]
  for (const kind of ['', 'chats', 'gone']) sender.send(toClerk('|', kind, '1'))
  // The server drops the three frames without an answer, so there is nothing to wait for. A ping
  // sent after them serves as the marker: frames of one sign-in are handled in turn, and its echo
  // means that theirs is over.
  sender.send('1')
  await expect.poll(() => sender.heard).toEqual(['1'])
  expect(other.heard).toEqual([])
})

test('a device that sends a thousand frames at once is cut off', async () => {
  const sender = await deviceOf(boss)
  for (let at = 0; at < 1000; at++) sender.send('1')
  await sender.closed
  // A frame keeps its turn for at least 20 ms, so 100 echoes would need about two seconds. The
  // connection must end well before that, when too many frames wait for a turn.
  expect(sender.heard.length).toBeLessThan(100)
})

test('a device is cut off when its user’s sign-ins are ended', async () => {
  // A person of his own, since ending the sign-ins of `boss` or `clerk` would break the tests that
  // follow.
  const leaving = await world.person('leaving')
  const device = await deviceOf(leaving, there)
  const { update } = await import('#cloud/store/index.ts')
  // The sign-ins must be gone before the notification goes out: on hearing it, the servers check
  // the user's devices once and leave connected those that still count as signed in.
  await update(world.db, 'uni-id-users', { _id: leaving.uid }, { token: [] })
  await world.db.notify('rights', leaving.uid)
  await device.closed
})

describe('a print order', () => {
  const printer = 'PC-1|WINDOWS'
  let job: string

  // The terminal is registered for the same company to which the print job belongs. The tests
  // below vary who gives the order and whose job it is.
  beforeAll(async () => {
    const terminal = { userID: clerk.uid, terminal: 'PC-1', platform: 'WINDOWS', gid: firm }
    await clerk.ask('T_online', 'TianJia', { contentObj: terminal })
    job = (await boss.ask('T_print', 'TianJia', { contentObj: { gid: firm, printContent: '' } })).id!
  })

  // The same order in the form of a stored message. Here `receipName` carries the terminal and
  // `receipTerminal` the platform, and the job's id stands before the `€`.
  const orderOf = (sender: Person, id: string) => ({
    contentObj: {
      sendUsid: sender.uid,
      order: 'print',
      content: `${id}€激光`,
      receiptUsid: clerk.uid,
      gid: firm,
      receipName: 'PC-1',
      receipTerminal: 'WINDOWS',
    },
  })

  test('a print order reaches the terminal, not the phone of the same user', async () => {
    // The terminal hangs on the other server, so the order has to cross processes and still pass
    // by the phone, which connects as `H5` on `HTML`.
    const [terminal, phone] = [await deviceOf(clerk, there, printer), await deviceOf(clerk)]
    const sender = await deviceOf(boss)
    sender.send(toClerk(printer, 'print', job))
    await expect.poll(() => terminal.heard).toEqual([`${boss.uid}|print€${job}`])
    expect(phone.heard).toEqual([])
    expect((await boss.ask('T_message', 'TianJia', orderOf(boss, job))).id).toBeTruthy()
  })

  test('a print order from another company is refused, on the socket and as a message', async () => {
    const terminal = await deviceOf(clerk, here, printer)
    const foreign = await world.foundCompany(stranger, '乙公司')
    const theirs = (await stranger.ask('T_print', 'TianJia', { contentObj: { gid: foreign } })).id!
    // the stranger claims the clerk's terminal for his own company
    const claimed = { userID: clerk.uid, terminal: 'PC-1', platform: 'WINDOWS', gid: foreign }
    await stranger.ask('T_online', 'TianJia', { contentObj: claimed })
    const sender = await deviceOf(stranger)
    // Tries the job of the clerk's company, then one of the stranger's own: neither owning the job
    // nor claiming the terminal may be enough. A refusal on the socket is silent, whereas the
    // message fails with 403.
    for (const id of [job, theirs]) {
      sender.send(toClerk(printer, 'print', id))
      await expect(stranger.ask('T_message', 'TianJia', orderOf(stranger, id))).rejects.toThrow('403')
    }
    sender.send('1')
    await expect.poll(() => sender.heard).toEqual(['1'])
    expect(terminal.heard).toEqual([])
  })
})

// Needs a real PostgreSQL, because it ends the database session that listens for notices.
test.runIf(process.env.DATABASE_URL)(
  'devices that may have missed notices while the database was away have to connect anew',
  async () => {
    const device = await deviceOf(clerk)
    await world.db.query(sql`
    select pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and query ilike 'listen%' and pid <> pg_backend_pid()`)
    // The server spreads these endings at random over three seconds, so this may take that long.
    await device.closed
  },
)
