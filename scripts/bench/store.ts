/**
 * Measures how long it takes to read one company's records from a table that holds those of many companies.
 * `SIZES=10000,200000` measures this first with 10,000 records in the table, and then with 200,000.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { OPEN } from '#model/open-records.ts'
import type { Datar } from '#model/request.ts'
import { ensureCollections, openDatabase, read, sql, type Database } from '#cloud/store/index.ts'
import { temporaryDatabase } from '#cloud/store/temporary.ts'
import { medianTime } from '../bench-shared/times.ts'

/**
 * A list of sizes separated by commas; the default measures 10,000 and then 1,000,000 records.
 */
const SIZES = (process.env.SIZES ?? '10000,1000000').split(',').map(Number)
const COMPANIES = 50
const TIMES = 100

/**
 * `fill` deals the records out by `n % 50`, so this company owns numbers 7, 57, 107 and so on: 200
 * of 10,000 records, or 20,000 of 1,000,000.
 */
const company = { gid: 'company-7' }
/**
 * Each request overrides the defaults given to `read` below, which is how the count replaces
 * `ChaXun`. The search must go through the company's records in vain: its supplier numbers are 7,
 * 57, 107 and so on below 5000, and none of them begins with 99, though those of other companies
 * do.
 */
const requests: Record<string, Partial<Datar>> = {
  'ten newest open records': {
    matchObj: { ...company, ...OPEN },
    projectObj: { f_ids: 0 },
    page: 1,
    pageSize: 10,
  },
  'the count of open records': { M_action: 'ChaXunCount', matchObj: { ...company, ...OPEN }, page: 1, pageSize: 500 },
  'a search that finds nothing': {
    matchObj: { ...company, supplier: { $regex: '客户 99', $options: '$i' } },
    page: 1,
    pageSize: 10,
  },
  'ten records with their goods': {
    matchObj: company,
    lookupObj: { from: 'T_outProduct', localField: 'productId', foreignField: '_id', as: 'quote' },
    page: 1,
    pageSize: 10,
  },
}

// The embedded database is measured in any case, the server only if `DATABASE_URL` is set.
for (const [place, url] of Object.entries({ embedded: undefined, server: process.env.DATABASE_URL })) {
  if (place === 'server' && !url) continue
  for (const size of SIZES) {
    // Each size gets a folder and a database of its own, so records of the size before cannot add
    // to the next one.
    const folder = mkdtempSync(join(tmpdir(), 'bench-'))
    const temporary = url ? await temporaryDatabase(url) : undefined
    const db = await openDatabase(temporary ?? { dataDir: join(folder, 'data') })
    try {
      await fill(db, size)
      for (const [name, request] of Object.entries(requests)) {
        const time = await medianTime(TIMES, () =>
          read(db, { tbname: 'T_outProduct', M_action: 'ChaXun', ...request }, async () => ({ rows: company })),
        )
        console.log(
          `${place.padEnd(9)}${size.toLocaleString('en').padStart(10)} records  ${name.padEnd(30)}${time.toFixed(2).padStart(8)} ms`,
        )
      }
    } finally {
      // The order counts: the database is closed before it is dropped and before its folder is
      // deleted, so neither disappears while still in use. Being in `finally`, this also happens
      // when a measurement fails.
      await db.close()
      await temporary?.drop()
      rmSync(folder, { recursive: true })
    }
  }
}

/** The `productId` of each record is the id of one of the first 500 records, which belongs to the same company. */
async function fill(db: Database, size: number) {
  // Creates the table that the insert below writes to, so it has to come first.
  await ensureCollections(db, [{ name: 'T_outProduct', keys: [], listsOpen: true }])
  const step = 50_000
  // Splits the work into statements of at most 50,000 records: a million takes twenty of them.
  for (let from = 0; from < size; from += step) {
    // `generate_series` includes its upper end, hence the `- 1`: a size of 10,000 gives the
    // numbers 0 to 9999. A product stays within its company because 500 is a multiple of
    // `COMPANIES`: record 1257 points to record 257, and both belong to `company-7`. Another
    // number of companies has to divide 500 as well.
    await db.query(sql`
      insert into "T_outProduct" (doc)
      select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', 'company-' || n % ${COMPANIES}::int, 'uid', 'user-' || n % 999,
        'register_date', 1700000000000 + n * 1000, 'up_time', 1700000000000 + n * 1000, 'supplier', '客户 ' || n % 5000,
        'outNumber', 'SPCK2506' || 1000 + n, 'amount', (n % 10000 / 100.0)::text, 'dueAmount', n % 10000 / 100.0, 'quantity', n % 30,
        'used', case when n % 3 = 0 then 1 else 0 end, 'productId', lpad(to_hex(n % 500), 24, '0'),
        'remark', repeat('备注', 20), 'images', '[]'::jsonb, 'files', '', 'sid', '',
        'lid', '', 'f_ids', '', 'a_ids', '', 'p_ids', '', 'vis_d', '', 'register_ip', '10.0.0.1')
      from generate_series(${from}::int, ${Math.min(from + step, size) - 1}::int) as n`)
  }
}
