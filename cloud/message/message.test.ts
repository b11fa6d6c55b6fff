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
  firm = await world.found(boss, '甲公司')
  await world.employ(boss, firm, clerk)
  const second = await createServer(world.db, world.settings)
  const listen = (server: typeof second) => server.listen({ port: 0, host: '127.0.0.1' })
  ;[here, there] = [await listen(world.server), await listen(second)]
  afterAll(async () => {
    await second.close()
    await world.server.close()
  })
})

const ticketOf = async ({ token }: Person) => (await world.post('ticket', {}, token)).body.ticket as string

/** A line as a device opens it; resolves once it is open, or why it was refused. */
async function dial(address: string, ticket: string, device = 'H5|HTML') {
  const url = `${address.replace('http', 'ws')}/socket?ticket=${ticket}`
  const socket = new WebSocket(url, [`somebody|${device}|`])
  const heard: string[] = []
  // the port comes first, and says nothing here
  socket.on('message', (data) => /^\d{4,}$/.test(String(data)) || heard.push(String(data)))
  const closed = new Promise((resolve) => socket.on('close', resolve))
  const refused = await new Promise((resolve) => {
    socket.on('open', () => resolve(undefined))
    socket.on('error', (error) => resolve(error.message))
  })
  return { socket, heard, refused, closed, send: (text: string) => socket.send(text) }
}

const lineOf = async (who: Person, address = here, device?: string) => dial(address, await ticketOf(who), device)

test('a line answers pings and opens under the protocol that was proposed', async () => {
  const line = await lineOf(boss)
  expect(line.socket.protocol).toBe('somebody|H5|HTML|')
  line.send('1')
  await expect.poll(() => line.heard).toEqual(['1'])
})

describe('no line opens', () => {
  test.each([
    ['without a ticket', async () => ''],
    ['with the session’s own token', async () => clerk.token],
    ['with a ticket for somebody else', async () => (await ticketOf(clerk)).replace(clerk.uid, boss.uid)],
    [
      'with a ticket of long ago',
      async () => {
        const ticket = await ticketOf(clerk)
        turnClock(Date.now() + 61_000)
        return ticket
      },
    ],
  ])('%s', async (_, ticket) => {
    expect((await dial(here, await ticket())).refused).toContain('401')
    turnClock()
  })

  test('for a visitor', async () => {
    expect((await world.post('ticket', {})).status).toBe(401)
  })
})

test('word of a message reaches all devices, whichever process holds them, and its sender hears so', async () => {
  const sender = await lineOf(boss)
  const devices = [await lineOf(clerk), await lineOf(clerk, there)]
  const other = await lineOf(stranger, there)
  await boss.ask('T_friend', 'TianJia', { contentObj: { nickname_fid: clerk.uid, state: '1' } })
  const item = { hasBeenSentId: 'send1a', content: '你好', contentType: TEXT, createTime: 1 }
  expect((await world.post('sendChat', { receiver: clerk.uid, item }, boss.token)).status).toBe(200)
  for (const { heard } of devices) await expect.poll(() => heard).toContain(`${boss.uid}|€send1a`)
  await expect.poll(() => sender.heard).toContain(`sendMsgCallBack_send1a_${clerk.uid}`)
  expect(other.heard).toEqual([])
})

test('a message of which nobody could be told is sent again, and heard of then', async () => {
  const device = await lineOf(clerk, there)
  await boss.ask('T_friend', 'TianJia', { contentObj: { nickname_fid: clerk.uid, state: '1' } })
  const item = { hasBeenSentId: 'send2b', content: '你好', contentType: TEXT, createTime: 1 }
  const send = () => world.post('sendChat', { receiver: clerk.uid, item }, boss.token)
  vi.spyOn(world.db, 'notify').mockRejectedValueOnce(new Error('no connection is free'))
  expect((await send()).status).toBe(500)
  expect((await send()).status).toBe(200)
  await expect.poll(() => device.heard).toEqual([`${boss.uid}|€send2b`])
})

test('nobody makes another’s app play its sound by a line of his own', async () => {
  const [sender, other] = [await lineOf(stranger), await lineOf(clerk)]
  for (const kind of ['', 'chats', 'gone']) sender.send(`${clerk.uid}|||${kind}€1`)
  sender.send('1')
  await expect.poll(() => sender.heard).toEqual(['1'])
  expect(other.heard).toEqual([])
})

test('whoever says more than can be heard is hung up on', async () => {
  const sender = await lineOf(boss)
  for (let at = 0; at < 1000; at++) sender.send('1')
  await sender.closed
  expect(sender.heard.length).toBeLessThan(100)
})

test('a line ends with the session on which it hangs', async () => {
  const leaving = await world.person('leaving')
  const line = await lineOf(leaving, there)
  const { update } = await import('#cloud/store/index.ts')
  await update(world.db, 'uni-id-users', { _id: leaving.uid }, { token: [] })
  await world.db.notify('rights', leaving.uid)
  await line.closed
})

describe('a print order', () => {
  const printer = 'PC-1|WINDOWS'
  let job: string

  beforeAll(async () => {
    const terminal = { userID: clerk.uid, terminal: 'PC-1', platform: 'WINDOWS', gid: firm }
    await clerk.ask('T_online', 'TianJia', { contentObj: terminal })
    job = (await boss.ask('T_print', 'TianJia', { contentObj: { gid: firm, printContent: '' } })).id!
  })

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

  test('reaches the terminal, not the phone of the same user', async () => {
    const [terminal, phone] = [await lineOf(clerk, there, printer), await lineOf(clerk)]
    const sender = await lineOf(boss)
    sender.send(`${clerk.uid}|${printer}|print€${job}`)
    await expect.poll(() => terminal.heard).toEqual([`${boss.uid}|print€${job}`])
    expect(phone.heard).toEqual([])
    expect((await boss.ask('T_message', 'TianJia', orderOf(boss, job))).id).toBeTruthy()
  })

  test('comes from the terminal’s own company only, by line as by message', async () => {
    const terminal = await lineOf(clerk, here, printer)
    const foreign = await world.found(stranger, '乙公司')
    const theirs = (await stranger.ask('T_print', 'TianJia', { contentObj: { gid: foreign } })).id!
    // a record that claims somebody else's terminal for one's own company
    const claimed = { userID: clerk.uid, terminal: 'PC-1', platform: 'WINDOWS', gid: foreign }
    await stranger.ask('T_online', 'TianJia', { contentObj: claimed })
    const sender = await lineOf(stranger)
    for (const id of [job, theirs]) {
      sender.send(`${clerk.uid}|${printer}|print€${id}`)
      await expect(stranger.ask('T_message', 'TianJia', orderOf(stranger, id))).rejects.toThrow('403')
    }
    sender.send('1')
    await expect.poll(() => sender.heard).toEqual(['1'])
    expect(terminal.heard).toEqual([])
  })
})

test.runIf(process.env.DATABASE_URL)(
  'whoever has missed news opens his line anew, and looks for them then',
  async () => {
    const line = await lineOf(clerk)
    await world.db.query(sql`
    select pg_terminate_backend(pid) from pg_stat_activity
    where datname = current_database() and query ilike 'listen%' and pid <> pg_backend_pid()`)
    await line.closed
  },
)
