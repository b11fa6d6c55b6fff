/** How long the requests of the home tab take for a company with 100,000 records. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import home from '#app/pages/tabbar/tabbar-1/data.ts'
import { salesByCustomer, pieceWork, monthlySums } from '#app/pages/tabbar/tabbar-1/reports.requests.ts'
import { openSession } from '#cloud/account/session.ts'
import { createServer } from '#cloud/server.ts'
import { readSettings } from '#cloud/settings.ts'
import { prepare } from '#cloud/start/index.ts'
import { name, openDatabase, sql, type Database } from '#cloud/store/index.ts'
import { temporaryDatabase } from '#cloud/store/temporary.ts'
import { DAY, now } from '#model/clock.ts'

const SPAN = 730 * DAY
const TIMES = 15

/** The tables, how many records they get, and for lines the table to which they belong. */
const books: [tbname: string, count: number, owner?: string][] = [
  ['T_inMoney', 10_000],
  ['T_outMoney', 10_000],
  ['T_inProduct', 10_000],
  ['T_outProduct', 20_000],
  ['T_outDetail', 30_000, 'T_outProduct'],
  ['T_work', 5_000],
  ['T_workDetail', 15_000, 'T_work'],
]

for (const url of new Set([undefined, process.env.DATABASE_URL])) {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const settings = readSettings({ DATA_DIR: folder })
  const own = url ? await temporaryDatabase(url) : undefined
  const db = await openDatabase(own ?? { dataDir: join(folder, 'database') })
  await prepare(db, settings)
  const gid = settings.demoGroupId
  await fill(db, gid)
  const { token } = await openSession(db, settings.administrator.id)
  const server = await createServer(db, settings)
  const ask = async (payload: object) => {
    const headers = { authorization: `Bearer ${token}` }
    const reply = await server.inject({ method: 'POST', url: '/fn/ZSGC', payload, headers })
    if (reply.statusCode !== 200) throw new Error(reply.body)
  }

  const time = now()
  const tables = home.mainData.flatMap((tile) =>
    'tbname' in tile ? [monthlySums(tile.tbname, tile.noCol, gid, time)] : [],
  )
  const requests = { sums: tables, output: [pieceWork(gid, time)], customers: [salesByCustomer(gid)] }
  const all = { ...requests, 'all together': Object.values(requests).flat() }
  for (const [title, asked] of Object.entries(all)) {
    const times: number[] = []
    for (let i = 0; i < TIMES; i++) {
      const start = performance.now()
      await Promise.all(asked.map(ask))
      times.push(performance.now() - start)
    }
    const median = times.sort((a, b) => a - b)[Math.floor(TIMES / 2)]!
    console.log(
      `${(url ? 'server' : 'embedded').padEnd(9)}reports: ${title.padEnd(13)}${median.toFixed(0).padStart(5)} ms`,
    )
  }
  await server.close()
  await db.close()
  await own?.drop()
  rmSync(folder, { recursive: true })
}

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
