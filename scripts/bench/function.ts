/** How long a request takes, beside its SQL statement alone: the rest is sign-in, rights and request format. */
import { Agent, request } from 'node:http'
import { OPEN } from '#model/open-records.ts'
import type { Datar } from '#model/request.ts'
import { openSession } from '#cloud/account/session.ts'
import { sql, type Database, type Sql } from '#cloud/store/index.ts'
import { onBothDatabases } from '../both-databases.ts'

const RECORDS = 100_000
const TIMES = 300
const CLIENTS = 16

await onBothDatabases(async ({ name: database, db, settings, listen }) => {
  const matchObj = { gid: settings.demoGroupId }
  await fill(db, matchObj.gid)
  const { token } = await openSession(db, settings.administrator.id)

  // the route `bare` runs the statement of the last request again
  let statement: Sql | undefined
  const watched: Database = { ...db, query: (one) => db.query((statement = one)) }
  const port = await listen((server) => void server.post('/bare', () => db.query(statement!)), watched)
  const agent = new Agent({ keepAlive: true, maxSockets: CLIENTS })

  const post = (path: string, body: unknown) =>
    new Promise<void>((resolve, reject) => {
      const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
      const sent = request({ port, path, method: 'POST', agent, headers }, (reply) =>
        reply.statusCode === 200 ? reply.resume().on('end', resolve) : reject(new Error(`${reply.statusCode}`)),
      )
      sent.on('error', reject).end(JSON.stringify(body))
    })

  const requests: Record<string, Partial<Datar>> = {
    'ten newest': { M_action: 'ChaXun', matchObj, projectObj: { f_ids: 0 }, page: 1, pageSize: 10 },
    count: { M_action: 'ChaXunCount', matchObj: { ...matchObj, ...OPEN } },
    search: {
      M_action: 'ChaXun',
      matchObj: { ...matchObj, supplier: { $regex: '客户 99', $options: '$i' } },
      page: 1,
      pageSize: 10,
    },
  }
  for (const [name, datar] of Object.entries(requests)) {
    const whole = () => post('/fn/ZSGC', { tbname: 'T_outProduct', ...datar })
    const bare = () => post('/bare', {})
    await whole()
    const [one, other] = [await median(whole), await median(bare)]
    const [many, others] = [await rate(whole), await rate(bare)]
    console.log(
      `${database}${name.padEnd(12)}` +
        `${one.toFixed(2)} ms, bare ${other.toFixed(2)} ms: ${(one / other).toFixed(1)} times;  ` +
        `${CLIENTS} clients: ${many.toFixed(0)} a second, bare ${others.toFixed(0)}`,
    )
  }
  agent.destroy()
})

async function fill(db: Database, gid: string) {
  await db.query(sql`
    insert into "T_outProduct" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'uid', 'user-' || n % 99, 'register_date', 1700000000000 + n,
      'gid', case when n % 50 = 0 then ${gid}::text else 'company-' || n % 50 end, 'supplier', '客户 ' || n % 5000,
      'outNumber', 'SPCK2506' || 1000 + n, 'dueAmount', n % 10000 / 100.0, 'quantity', n % 30, 'used', n % 3 % 2,
      'remark', repeat('备注', 20), 'files', '', 'sid', '', 'f_ids', '', 'a_ids', '', 'register_ip', '10.0.0.1')
    from generate_series(1, ${RECORDS}::int) as n`)
  await db.query(sql`analyze "T_outProduct"`)
}

async function median(work: () => Promise<unknown>) {
  const times: number[] = []
  for (let i = 0; i < TIMES; i++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[TIMES / 2]!
}

async function rate(work: () => Promise<unknown>) {
  const start = performance.now()
  const client = async () => {
    for (let i = 0; i < TIMES / 3; i++) await work()
  }
  await Promise.all(Array.from({ length: CLIENTS }, client))
  return (CLIENTS * TIMES * 1000) / 3 / (performance.now() - start)
}
