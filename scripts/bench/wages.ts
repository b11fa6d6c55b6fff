/** How long a clerk waits for the attendance sheet and the pay run of 200 staff with a year of punches. */
import { DAY } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { prepareSave } from '#model/voucher.ts'
import { openSession } from '#cloud/account/session.ts'
import { sql, type Database } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { ask } from '../bench-shared/send.js'
import { timeOf } from '../bench-shared/times.ts'
import { lastMonth } from '../demo/time.ts'

const STAFF = 200
const DAYS = 365
const NETWORK_DELAY = 100

await onBothDatabases(async ({ name: database, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  const { token: worker } = await openSession(db, settings.demo.id)
  const { start: salaryDate, end } = lastMonth()
  await fill(db, gid, end)
  const wait = () => new Promise<void>((resolve) => setTimeout(resolve, NETWORK_DELAY))
  const port = await listen((server) => void server.addHook('onRequest', wait))

  /** The server makes the lines of a sheet or pay run, and the clerk saves them. */
  async function make(name: string, tbname: string, record: Doc) {
    const before = performance.now()
    const { lines: detail } = await ask({ port, token }, name, { gid, salaryDate })
    const made = performance.now()
    const department = { supplier_fid: 'office', structure_fid: 'office', salaryDate }
    const save = prepareSave({ ...department, ...record, detail }, () => crypto.randomUUID())
    await ask({ port, token }, 'setSave', { gid, tbname, ...save })
    const seconds = [made - before, performance.now() - made].map((ms) => `${(ms / 1000).toFixed(2)} s`)
    return `${detail.length} lines in ${seconds[0]}, stored in ${seconds[1]}`
  }
  const sheet = await make('getAttData', 'T_attendance', { names: '考勤' })
  const run = await make('salary', 'T_salary', { names: '工资' })
  // The request leaves out the last day of the month, so that the server has to reckon. For the whole month it would
  // only read the pay run that has just been stored.
  const days = { gid, startDate: salaryDate, endDate: end - DAY }
  const predicted = await timeOf(() => ask({ port, token: worker }, 'getPredict', days))
  console.log(`${database}sheet: ${sheet};  pay run: ${run};  one prediction: ${(predicted / 1000).toFixed(2)} s`)
})

async function fill(db: Database, gid: string, end: number) {
  await db.query(sql`
    insert into "T_staff" (doc)
    select jsonb_build_object('_id', 'staff-' || n, 'gid', ${gid}::text, 'name', '员工 ' || n, 'jobNum', 1000 + n, 'state', '1',
      'register_date', 1700000000000 + n)
    from generate_series(1, ${STAFF}::int) as n`)
  await db.query(sql`
    insert into "T_attData" (doc)
    select jsonb_build_object('_id', 'punch-' || n || '-' || day || '-' || hour, 'gid', ${gid}::text, 'jobNum', 1000 + n,
      'name', '员工 ' || n, 'machineName', '前台', 'attTime', time, 'register_date', time)
    from generate_series(1, ${STAFF}::int) as n, generate_series(1, ${DAYS}::int) as day,
      unnest(array[7.9, 12.1, 13.9, 18.1]) as hour, round(${end}::bigint - day * ${DAY}::bigint + hour * 3600000) as time`)
  await db.query(sql`analyze "T_attData"`)
}
