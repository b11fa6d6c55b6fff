/**
 * How long others wait while one caller asks the costliest questions that are allowed, one after the other and three at
 * once, and what a hundred large answers that nobody reads take of the memory. On the embedded database, and on the
 * server that DATABASE_URL names.
 */
import { Agent, request } from 'node:http'
import { connect } from 'node:net'
import { MB } from '#model/files.ts'
import type { Datar } from '#model/request.ts'
import { openSession } from '#cloud/account/session.ts'
import { readSettings } from '#cloud/settings.ts'
import { insert, sql, type Database } from '#cloud/store/index.ts'
import { onBothDatabases } from '../both-databases.ts'
import { longestWaitOf } from '../longest-wait.ts'

const RECORDS = 40_000

const many = <T>(count: number, make: (at: number) => T) => Array.from({ length: count }, (_, at) => make(at))
const company = readSettings({}).demoGroupId
const sales = { tbname: 'T_outProduct', matchObj: { gid: company } }
const few = { tbname: 'T_outProduct', matchObj: { gid: company, register_date: { $lt: 1700000030000 } } }
const itself = { from: 'T_outProduct', localField: 'supplier', foreignField: 'supplier' }

const questions: Record<string, Datar> = {
  'searches inside lists': {
    tbname: 'T_native',
    M_action: 'ChaXun',
    matchObj: { $or: many(100, (at) => ({ 'city.county.countyName': { $regex: `x${at}` } })) },
  },
  'nothing inside lists': {
    tbname: 'T_native',
    M_action: 'ChaXun',
    matchObj: { $and: many(500, (at) => ({ [`city.county.x${at}`]: null })) },
  },
  'many searches': {
    ...sales,
    M_action: 'ChaXunCount',
    matchObj: { gid: company, $or: many(100, (at) => ({ remark: { $regex: `x${at}` } })) },
  },
  'many fields': {
    ...sales,
    M_action: 'ChaXunCount',
    matchObj: { gid: company, ...Object.fromEntries(many(200, (at) => [`x${at}`, { $ne: 1 }])) },
  },
  'sums of many terms': {
    ...sales,
    M_action: 'ChaXunFLSUM',
    pushObj: Object.fromEntries(many(40, (at) => [`x${at}`, { $sum: { $add: many(10, () => '$quantity') } }])),
  },
  'every record': { ...few, M_action: 'ChaXunSum' },
  'joined with itself': { ...few, M_action: 'ChaXunSum', lookupObj: { ...itself, as: 'others' } },
  'worked out many times': {
    ...sales,
    M_action: 'ChaXun',
    projectObj: { x: many(150, () => ({ $add: ['$quantity', '$register_date'] })) },
  },
}

await onBothDatabases(async ({ name: place, db, settings, listen }) => {
  await fill(db)
  const [costly, other] = [await openSession(db, settings.administrator.id), await openSession(db, settings.demo.id)]
  const port = await listen()
  const agent = new Agent({ keepAlive: true })

  const ask = (datar: Datar, { token }: { token: string }) =>
    new Promise<number>((resolve, reject) => {
      const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
      const sent = request({ port, path: '/fn/ZSGC', method: 'POST', agent, headers }, (reply) =>
        reply.resume().on('end', () => resolve(reply.statusCode!)),
      )
      sent.on('error', reject).end(JSON.stringify(datar))
    })

  const others = { port, token: other.token, question: { ...sales, M_action: 'ChaXun', pageSize: 10 } }
  const longestWait = (work: () => Promise<unknown>) => longestWaitOf(others, work)

  for (const [name, datar] of Object.entries(questions)) {
    let [status, took] = [0, 0]
    const alone = await longestWait(async () => {
      const start = performance.now()
      status = await ask(datar, costly)
      took = performance.now() - start
    })
    const three = await longestWait(() => Promise.all(many(3, () => ask(datar, costly))))
    console.log(
      `${place}${name.padEnd(32)}${status} after ${took.toFixed(0).padStart(6)} ms; ` +
        `others wait ${alone.toFixed(0).padStart(5)} ms, with three at once ${three.toFixed(0).padStart(5)} ms`,
    )
  }

  const before = process.memoryUsage().rss
  let most = before
  const watch = setInterval(() => (most = Math.max(most, process.memoryUsage().rss)), 20)
  const body = JSON.stringify(questions['every record'])
  const sockets = many(100, () => {
    const socket = connect(port, '127.0.0.1')
      .pause()
      .on('error', () => {})
    socket.write(
      `POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\nauthorization: Bearer ${costly.token}\r\n` +
        `content-type: application/json\r\ncontent-length: ${Buffer.byteLength(body)}\r\n\r\n${body}`,
    )
    return socket
  })
  const wait = await longestWait(() => new Promise((resolve) => setTimeout(resolve, 15_000)))
  clearInterval(watch)
  console.log(
    `${place}a hundred unread answers: ${((most - before) / MB).toFixed(0)} MB; others wait ${wait.toFixed(0)} ms`,
  )
  for (const socket of sockets) socket.destroy()
  // what waits goes first
  await ask({ ...sales, M_action: 'ChaXun', pageSize: 1 }, costly)
  agent.destroy()
})

/** As much as an answer may hold, in the company that everybody may look at. */
async function fill(db: Database) {
  await insert(db, 'T_outProduct', [{ gid: company }])
  await db.query(sql`
    insert into "T_outProduct" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'uid', 'user-' || n % 99, 'register_date', 1700000000000 + n,
      'gid', ${company}::text, 'supplier', '客户 ' || n % 5000, 'outNumber', 'SPCK2506' || 1000 + n,
      'dueAmount', n % 10000 / 100.0, 'quantity', n % 30, 'used', n % 3 % 2, 'remark', repeat('备注', 30))
    from generate_series(1, ${RECORDS}::int) as n`)
  await db.query(sql`analyze "T_outProduct"`)
}
