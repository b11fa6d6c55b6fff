/** The slowest queries that a user may send, and the records that make them slow. */
import type { Datar } from '#model/request.ts'
import { readSettings } from '#cloud/settings.ts'
import { insert, sql, type Database } from '#cloud/store/index.ts'

const RECORDS = 40_000

/**
 * Calls `make` with 0 up to `count - 1`: `many(3, (at) => at)` gives 0, 1, 2.
 */
const many = <T>(count: number, make: (at: number) => T) => Array.from({ length: count }, (_, at) => make(at))
const company = readSettings({}).demoGroupId
export const sales = { tbname: 'T_outProduct', matchObj: { gid: company } }
/**
 * `fillSales` dates its records 1700000000000 + n, so this limit lets through n from 1 to 29,999
 * of the 40,000. Change the limit and `RECORDS` together.
 */
const mostSales = { tbname: 'T_outProduct', matchObj: { gid: company, register_date: { $lt: 1700000030000 } } }
/**
 * The 40,000 records share 5,000 customers, so each customer has 8 deliveries. Joining 29,999
 * deliveries by customer thus makes about 240,000 pairs.
 */
const withSameCustomer = { from: 'T_outProduct', localField: 'supplier', foreignField: 'supplier' }

/**
 * Each key is a title, each value the body of a request. Where a query spreads `sales` and then
 * gives its own `matchObj`, that replaces the spread one entirely, so `gid` has to be repeated
 * there.
 */
export const slowQueries: Record<string, Datar> = {
  'searches inside lists': {
    tbname: 'T_native',
    M_action: 'ChaXun',
    matchObj: { $or: many(100, (at) => ({ 'city.county.countyName': { $regex: `x${at}` } })) },
  },
  'missing fields inside lists': {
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
  'most sales': { ...mostSales, M_action: 'ChaXunSum' },
  'most sales, joined with each other': {
    ...mostSales,
    M_action: 'ChaXunSum',
    lookupObj: { ...withSameCustomer, as: 'others' },
  },
  'many calculated fields': {
    ...sales,
    M_action: 'ChaXun',
    projectObj: { x: many(150, () => ({ $add: ['$quantity', '$register_date'] })) },
  },
}

/** Gives the trial company more deliveries than one answer may hold; `mostSales` fit into one. */
export async function fillSales(db: Database) {
  await insert(db, 'T_outProduct', [{ gid: company }])
  // Record 1234 gets customer 1234, number SPCK25062234 and a due amount of 12.34. `n % 3 % 2`
  // marks one record in three as used.
  await db.query(sql`
    insert into "T_outProduct" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'uid', 'user-' || n % 99, 'register_date', 1700000000000 + n,
      'gid', ${company}::text, 'supplier', '客户 ' || n % 5000, 'outNumber', 'SPCK2506' || 1000 + n,
      'dueAmount', n % 10000 / 100.0, 'quantity', n % 30, 'used', n % 3 % 2, 'remark', repeat('备注', 30))
    from generate_series(1, ${RECORDS}::int) as n`)
  // Refreshes the planner's statistics, which would otherwise not yet reflect the bulk insert.
  await db.query(sql`analyze "T_outProduct"`)
}
