/** How long the requests of the home tab take for a company with 100,000 records. */
import home from '#app/pages/tabbar/tabbar-1/data.ts'
import { salesByCustomer, pieceWork, monthlySums } from '#app/pages/tabbar/tabbar-1/reports.requests.ts'
import { openSession } from '#cloud/account/session.ts'
import { name, sql, type Database } from '#cloud/store/index.ts'
import { DAY, now } from '#model/clock.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { ask } from '../bench-shared/send.js'
import { medianTime, ms } from '../bench-shared/times.ts'

const SPAN = 730 * DAY
const TIMES = 15

/** For a table of lines, `owner` is the table of the records that have these lines. */
const books: [tbname: string, count: number, owner?: string][] = [
  ['T_inMoney', 10_000],
  ['T_outMoney', 10_000],
  ['T_inProduct', 10_000],
  ['T_outProduct', 20_000],
  ['T_outDetail', 30_000, 'T_outProduct'],
  ['T_work', 5_000],
  ['T_workDetail', 15_000, 'T_work'],
]

await onBothDatabases(async ({ name: database, db, settings, listen }) => {
  const gid = settings.demoGroupId
  await fill(db, gid)
  const { token } = await openSession(db, settings.administrator.id)
  const port = await listen()

  const time = now()
  const sums = home.mainData.flatMap((tile) =>
    'tbname' in tile ? [monthlySums(tile.tbname, Boolean(tile.noCol), gid, time)] : [],
  )
  const requests = { sums, output: [pieceWork(gid, time)], customers: [salesByCustomer(gid)] }
  const all = { ...requests, 'all together': Object.values(requests).flat() }
  for (const [title, asked] of Object.entries(all)) {
    const took = await medianTime(TIMES, () => Promise.all(asked.map((datar) => ask({ port, token }, 'ZSGC', datar))))
    console.log(`${database}reports: ${title.padEnd(13)}${ms(took).padStart(8)}`)
  }
})

async function fill(db: Database, gid: string) {
  for (const [tbname, count, owner = ''] of books) {
    const owners = books.find(([table]) => table === owner)?.[1] ?? 1
    await db.query(sql`
      insert into ${name(tbname)} (doc)
      select jsonb_build_object('_id', ${tbname}::text || n, 'gid', ${gid}::text, 'uid', 'user-' || n % 9,
        'register_date', ${now()}::bigint - n * (${SPAN}::bigint / ${count}::int), 'up_time', 1700000000000,
        'supplier', '客户 ' || n % 500, 'supplier_fid', 'staff-' || n % 20, 'names', '蛋糕盒和提袋',
        'amount', n % 10000 / 100.0, 'dueAmount', n % 10000 / 100.0, 'quantity', n % 30, 'used', n % 3 % 2,
        'sid', case ${owner}::text when '' then '' else ${owner}::text || n % ${owners}::int + 1 end,
        'productId', 'T_outDetail' || n, 'remark', repeat('备注', 20), 'files', '', 'images', '', 'f_ids', '')
      from generate_series(1, ${count}::int) as n`)
    await db.query(sql`analyze ${name(tbname)}`)
  }
  await db.query(sql`
    insert into "T_staff" (doc)
    select jsonb_build_object('_id', 'staff-' || n, 'gid', ${gid}::text, 'name', '员工 ' || n, 'state', '1')
    from generate_series(0, 19) as n`)
}
