/** How long searches take in a company after three years. */
import { openSession } from '#cloud/account/session.ts'
import { name as table, sql, type Database } from '#cloud/store/index.ts'
import { DAY, now } from '#model/clock.ts'
import { leftIn, WAITING } from '#model/open-records.ts'
import type { Datar } from '#model/request.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { ask } from '../bench-shared/send.js'
import { medianTime, ms } from '../bench-shared/times.ts'

const DELIVERIES = 30_000
const GOODS = 3_000
const CUSTOMERS = 800
const TIMES = 9

const has = (text: string) => ({ $regex: text, $options: '$i' })

await onBothDatabases(async ({ name, db, settings, listen }) => {
  const gid = settings.demoGroupId
  await fill(db, gid)
  const { token } = await openSession(db, settings.administrator.id)
  const port = await listen()
  const goodsLike = (matchObj: object) => ({ $refersTo: { tbname: 'T_Product', matchObj: { ...matchObj, gid } } })
  // delivered goods whose piece work is not fully paid
  const openLines = { ...WAITING, gid }
  const lookupObj = { from: 'T_Product', localField: 'productId', foreignField: '_id', as: 'quote' }
  const number = has('SPCK230111197')
  const requests: Record<string, Partial<Datar>> = {
    'a delivery by its customer': { tbname: 'T_outProduct', matchObj: { supplier: has('客户 799'), gid } },
    'a delivery by its number': {
      tbname: 'T_outProduct',
      matchObj: { $and: [{ $or: [{ supplier: number }, { outNumber: number }, { orderNums: number }] }], gid },
    },
    'goods by two words': { tbname: 'T_Product', matchObj: { name: has('纸盒 29'), size: has('220'), gid } },
    'goods that moved last': { tbname: 'T_Product', matchObj: { gid }, sortText: 'moved_time' },
    'open lines and what is left': {
      tbname: 'T_outDetail',
      matchObj: openLines,
      lookupObj,
      pushObj: { _id: '$_id', amount: { $first: '$amount' }, quantity: { $first: leftIn('quantity') } },
    },
    'open lines by their goods': {
      tbname: 'T_outDetail',
      matchObj: {
        $or: [{ productId: goodsLike({ name: has('纸盒 2999') }) }, { name: has('纸盒 2999') }],
        ...openLines,
      },
      lookupObj,
    },
    'open lines by missing goods': {
      tbname: 'T_outDetail',
      matchObj: { $or: [{ productId: goodsLike({ name: has('没有') }) }, { name: has('没有') }], ...openLines },
      lookupObj,
    },
  }
  for (const [title, datar] of Object.entries(requests))
    for (const M_action of ['ChaXun', 'ChaXunCount'] as const) {
      const pageSize = M_action === 'ChaXun' ? 10 : 500
      let found = 0
      const time = await medianTime(TIMES, async () => {
        const { data } = await ask({ port, token }, 'ZSGC', { ...datar, M_action, page: 1, pageSize })
        found = data?.total ?? data?.data?.length
      })
      const kind = M_action === 'ChaXun' ? title : ''
      console.log(`${name}${kind.padEnd(28)}${M_action.padEnd(12)}${ms(time).padStart(8)}  ${found}`)
    }
})

async function fill(db: Database, gid: string) {
  const usualFields = sql`'files', '', 'images', '', 'sid', '', 'lid', ' ', 'f_ids', '', 'vis_d', '', 'a_ids', '', 'p_ids', '',
    'register_ip', '10.0.0.1', 'remark', repeat('备注', 10), 'uid', 'user-1', 'gid', ${gid}::text`
  const time = sql`${now()}::bigint - n * ${(3 * 365 * DAY) / DELIVERIES}::bigint`
  await db.query(sql`
    insert into "T_groupBook" (doc)
    select jsonb_build_object('_id', 'customer-' || n, 'nickname', '客户 ' || n, 'groupCode', 'KH' || n, 'register_date', n, ${usualFields})
    from generate_series(1, ${CUSTOMERS}::int) as n`)
  await db.query(sql`
    insert into "T_Product" (doc)
    select jsonb_build_object('_id', 'goods-' || n, 'name', '纸盒 ' || n, 'brand', '磁吸翻盖', 'size', n || '*220*50',
      'height', '1200', 'color', '彩', 'existCount', n % 90, 'unit', '个', 'isStatistics', '1', 'buyPrice', 6.8,
      'unitPrice', 10.2, 'register_date', ${time}, 'up_time', ${time}, ${usualFields})
      || case when n % 2 = 0 then jsonb_build_object('moved_time', ${time}) else '{}' end
    from generate_series(1, ${GOODS}::int) as n`)
  await db.query(sql`
    insert into "T_outProduct" (doc)
    select jsonb_build_object('_id', 'delivery-' || n, 'supplier', '客户 ' || n % ${CUSTOMERS}::int,
      'supplier_fid', 'customer-' || n % ${CUSTOMERS}::int, 'type', '商品', 'outNumber', 'SPCK2301' || 1000 + n,
      'orderNums', 'KH' || n % ${CUSTOMERS}::int || '-' || 1000 + n, 'names', '蛋糕盒和提袋', 'amount', n % 10000 / 100.0,
      'discount', 0, 'dueAmount', n % 10000 / 100.0, 'used', (n % 9 > 0)::int, 'register_date', ${time}, 'up_time', ${time}, ${usualFields})
    from generate_series(1, ${DELIVERIES}::int) as n`)
  await db.query(sql`
    insert into "T_outDetail" (doc)
    select jsonb_build_object('_id', 'line-' || n, 'productId', 'goods-' || 1 + n % ${GOODS}::int, 'name', '', 'size', '',
      'quantity', n % 30, 'unitPrice', 10.2, 'unit', '个', 'amount', n % 30 * 10.2, 'oldQuantity', n % 30, 'orderNum', '',
      'used', (n % 2)::int, 'register_date', ${time}, 'up_time', ${time}, ${usualFields}, 'sid', 'delivery-' || n / 3)
    from generate_series(3, ${DELIVERIES * 3 + 2}::int) as n`)
  for (const one of ['T_groupBook', 'T_Product', 'T_outProduct', 'T_outDetail'])
    await db.query(sql`analyze ${table(one)}`)
}
