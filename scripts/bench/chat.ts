/** How many chat messages go through in a second, and how long each takes from its sender to its receiver. */
import { mkdtempSync, rmSync } from 'node:fs'
import { Agent, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket } from 'ws'
import type { Received } from '#model/chat.ts'
import { openSession, ticketFor } from '#cloud/account/session.ts'
import { createServer } from '#cloud/server.ts'
import { readSettings } from '#cloud/settings.ts'
import { prepare } from '#cloud/start/index.ts'
import { openDatabase, sql, type Database } from '#cloud/store/index.ts'
import { temporaryDatabase } from '#cloud/store/temporary.ts'
import { fillMessages, fillPeople, partnerOf, personOf } from '../chats.ts'

const SAID = 5000

for (const url of new Set([undefined, process.env.DATABASE_URL])) {
  // the embedded database serves a single firm
  const people = url ? 1000 : 100
  const writers = people / 5
  const messages = writers * 10
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const settings = readSettings({ DATA_DIR: folder })
  const own = url ? await temporaryDatabase(url) : undefined
  const db = await openDatabase(own ?? { dataDir: join(folder, 'database') })
  await prepare(db, settings)
  await fill(db, people, writers)
  const server = await createServer(db, settings)
  await server.listen({ port: 0, host: '127.0.0.1' })
  const { port } = server.server.address() as AddressInfo
  const agent = new Agent({ keepAlive: true, maxSockets: 256 })

  const call = <Answer>(name: string, token: string, body: object) =>
    new Promise<Answer>((resolve, reject) => {
      const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
      const sent = request({ port, path: `/fn/${name}`, method: 'POST', agent, headers }, async (reply) => {
        const parts: Buffer[] = []
        for await (const part of reply) parts.push(part)
        const text = Buffer.concat(parts).toString()
        if (reply.statusCode === 200) resolve(JSON.parse(text))
        else reject(new Error(text))
      })
      sent.on('error', reject).end(JSON.stringify(body))
    })

  /** For each person, the times at which messages were sent that he has not received yet. */
  const underWay = Array.from({ length: people + 1 }, (): number[] => [])
  const took: number[] = []

  async function connect(n: number) {
    const { token } = await openSession(db, personOf(n))
    const socket = new WebSocket(`ws://127.0.0.1:${port}/socket?ticket=${ticketFor(token)}`, [
      `${personOf(n)}|H5|HTML|`,
    ])
    let [since, isLooking, isAsked] = [Date.now(), false, false]
    const look = async () => {
      isAsked = true
      if (isLooking) return
      isLooking = true
      while (isAsked) {
        isAsked = false
        const news = await call<Received>('receiveChat', token, { since })
        since = news.at
        isAsked ||= news.isMore
        for (const sent of underWay[n]!.splice(0, news.count)) took.push(performance.now() - sent)
      }
      isLooking = false
    }
    socket.on(
      'message',
      (data) => String(data).startsWith(`${personOf(partnerOf(n))}|€`) && void look().catch(() => {}),
    )
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    return { n, token, socket }
  }

  const connected: Awaited<ReturnType<typeof connect>>[] = []
  for (let n = 1; n <= people; n++) connected.push(await connect(n))

  for (const busy of [1, writers]) {
    took.splice(0)
    let left = busy === 1 ? 50 : messages
    const start = performance.now()
    await Promise.all(
      connected.slice(0, busy).map(async ({ n, token }) => {
        while (left-- > 0) {
          const content = `${busy} ${left}`
          underWay[partnerOf(n)]!.push(performance.now())
          const item = { hasBeenSentId: `send ${content}`, content, contentType: 1, createTime: Date.now() }
          await call('sendChat', token, { receiver: personOf(partnerOf(n)), item })
        }
      }),
    )
    const seconds = (performance.now() - start) / 1000
    while (underWay.some((sent) => sent.length)) await new Promise((resolve) => setTimeout(resolve, 10))
    took.sort((a, b) => a - b)
    const at = (part: number) => took[Math.floor(took.length * part)]!.toFixed(0).padStart(4)
    console.log(
      `${(url ? 'server' : 'embedded').padEnd(9)}${String(people).padStart(4)} connected, ${String(busy).padStart(3)} writing: ` +
        `${(took.length / seconds).toFixed(0).padStart(4)} messages a second, there after${at(0.5)} ms, 19 of 20 within${at(0.95)} ms`,
    )
  }
  for (const { socket } of connected) socket.terminate()
  agent.destroy()
  await server.close()
  await db.close()
  await own?.drop()
  rmSync(folder, { recursive: true })
}

async function fill(db: Database, people: number, writers: number) {
  await fillPeople(db, people)
  for (let n = 1; n <= writers; n++) {
    await fillMessages(db, personOf(n), SAID)
    await db.query(sql`
      insert into "T_message" (doc)
      select jsonb_build_object('_id', ${n}::int || '-' || at, 'sendUsid', ${personOf(partnerOf(n))}::text, 'order', '',
        'content', '后天下午能出', 'contentType', 1, 'receiptUsid', ${personOf(n)}::text, 'gid', '',
        'receipTime', 1700000000000 + at, 'register_date', 1700000000000 + at)
      from generate_series(1, ${SAID}::int) as at`)
  }
  for (const table of [sql`"T_message"`, sql`"T_friend"`, sql`"T_friendLog"`]) await db.query(sql`analyze ${table}`)
}
