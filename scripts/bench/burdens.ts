/**
 * How long others wait while one caller does what he may do as often and as much as he may: records as long as they can
 * be, an attendance sheet of made-up punches, long requests that never end.
 */
import { connect } from 'node:net'
import { DAY } from '#model/clock.ts'
import { openSession } from '#cloud/account/session.ts'
import { sql, type Database } from '#cloud/store/index.ts'
import { onBothDatabases } from '../both-databases.ts'
import { lastMonth } from '../demo/time.ts'
import { longestWaitOf } from '../longest-wait.ts'

const FRIENDS = 500
const LONG = 1_900_000
const PUNCHES = 900_000
const STAFF = 200
const SENDERS = 80

await onBothDatabases(async ({ name, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const [{ token }, { token: other }] = [
    await openSession(db, settings.administrator.id),
    await openSession(db, settings.demo.id),
  ]
  const { start: salaryDate } = lastMonth()
  await fill(db, gid, settings.administrator.id, salaryDate)
  const port = await listen()
  const question = { tbname: 'T_outProduct', M_action: 'ChaXun', matchObj: { gid }, pageSize: 10 }
  const others = { port, token: other, question }

  async function ask(path: string, body: object): Promise<string> {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
    const before = performance.now()
    const reply = await fetch(`http://127.0.0.1:${port}/fn/${path}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    })
    await reply.arrayBuffer()
    return `${reply.status} after ${(performance.now() - before).toFixed(0)} ms`
  }

  async function measure(what: string, work: () => Promise<string>) {
    let outcome = ''
    const wait = await longestWaitOf(others, async () => (outcome = await work()))
    console.log(`${name}${what.padEnd(42)}${outcome}; others wait ${wait.toFixed(0)} ms`)
  }

  const friends = { tbname: 'T_friend', matchObj: { remark: { $ne: '' } } }
  await measure('a change of 500 friends of 1.9 MB each', () =>
    ask('ZSGC', { ...friends, M_action: 'XiuGai', contentObj: { log: [], label: '改' } }),
  )
  await measure('their end', () => ask('ZSGC', { ...friends, M_action: 'ShanChu' }))
  await measure('a sheet of 900,000 made-up punches', () => ask('getAttData', { gid, salaryDate }))
  await measure('80 requests of 8 MB that never come', async () => {
    const senders = Array.from({ length: SENDERS }, (_, at) => {
      const socket = connect({ port, host: '127.0.0.1', localAddress: `127.0.1.${at + 1}` }).on('error', () => {})
      socket.write('POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\ncontent-type: application/json\r\n')
      socket.write('content-length: 8388608\r\n\r\n{')
      return socket
    })
    await new Promise((resolve) => setTimeout(resolve, 500))
    // somebody imports goods meanwhile
    const goods = Array.from({ length: 1000 }, (_, at) => ({ gid, name: `商品 ${at}`, remark: '备注'.repeat(50) }))
    const outcome = await ask('ZSGC', { tbname: 'T_Product', M_action: 'TianJia', contentObj: goods })
    for (const socket of senders) socket.destroy()
    return `an import: ${outcome}`
  })
})

async function fill(db: Database, gid: string, uid: string, month: number) {
  // a text that does not compress would take a gigabyte of the disk, too
  await db.query(sql`
    insert into "T_friend" (doc)
    select jsonb_build_object('_id', 'friend-' || n, 'uid', ${uid}::text, 'remark', repeat('x', ${LONG}::int), 'register_date', n)
    from generate_series(1, ${FRIENDS}::int) as n`)
  await db.query(sql`
    insert into "T_staff" (doc)
    select jsonb_build_object('_id', 'staff-' || n, 'gid', ${gid}::text, 'name', '员工 ' || n, 'jobNum', n, 'state', '1')
    from generate_series(1, ${STAFF}::int) as n`)
  await db.query(sql`
    insert into "T_attData" (doc)
    select jsonb_build_object('_id', 'punch-' || n, 'gid', ${gid}::text, 'jobNum', n % ${STAFF}::int,
      'attTime', ${month}::bigint + ${DAY}::bigint + n * 1000 % (20 * ${DAY}::bigint))
    from generate_series(1, ${PUNCHES}::int) as n`)
  await db.query(sql`analyze "T_attData"`)
}
