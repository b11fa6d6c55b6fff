/** Compares a request's time with that of its SQL alone: sign-in, rights and request format take the rest. */
import { OPEN } from '#model/open-records.ts'
import type { Datar } from '#model/request.ts'
import { openSession } from '#cloud/account/session.ts'
import { sql, type Database, type Sql } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { ask } from '../bench-shared/send.js'
import { medianTime, rate } from '../bench-shared/times.ts'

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
  const port = await listen((server) => void server.post('/fn/bare', () => db.query(statement!)), watched)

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
    const whole = () => ask({ port, token }, 'ZSGC', { tbname: 'T_outProduct', ...datar })
    const bare = () => ask({ port, token }, 'bare', {})
    await whole()
    const [time, bareTime] = [await medianTime(TIMES, whole), await medianTime(TIMES, bare)]
    const [perSecond, barePerSecond] = [await rate(5 * TIMES, CLIENTS, whole), await rate(5 * TIMES, CLIENTS, bare)]
    console.log(
      `${database}${name.padEnd(12)}` +
        `${time.toFixed(2)} ms, bare ${bareTime.toFixed(2)} ms: ${(time / bareTime).toFixed(1)} times;  ` +
        `${CLIENTS} clients: ${perSecond.toFixed(0)} a second, bare ${barePerSecond.toFixed(0)}`,
    )
  }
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
