/** How many deliveries a company can save in a second: with empty and with full books, one by one and 16 at a time. */
import { prepareSave } from '#model/voucher.ts'
import { openSession } from '#cloud/account/session.ts'
import { insert, sql, type Database } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { ask } from '../bench-shared/send.js'
import { rate } from '../bench-shared/times.ts'

const LINES = 20
const GOODS = 500
const VOUCHERS = 300
const BOOKS = 100_000

let keys = 0
const newKey = () => `bench-${process.pid}-${++keys}`

await onBothDatabases(async ({ name, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  const goods = Array.from({ length: GOODS }, (_, at) => ({ _id: newKey(), gid, name: `纸 ${at}`, existCount: 1000 }))
  await insert(db, 'T_Product', goods)

  let requests = 0
  const port = await listen((server) => void server.addHook('onRequest', async () => void requests++))

  const save = () => {
    const detail = Array.from({ length: LINES }, () => {
      const productId = goods[Math.floor(Math.random() * GOODS)]
      return { productId, quantity: 3, unit: '张', unitPrice: 1.5, amount: 4.5, remark: '' }
    })
    const record = { supplier: '云朵烘焙', supplier_fid: 'contact', names: '蛋糕盒', dueAmount: 90, detail }
    return ask({ port, token }, 'setSave', { tbname: 'T_outProduct', gid, ...prepareSave(record, newKey) })
  }

  for (const books of [0, BOOKS]) {
    await fill(db, gid, books)
    await save()
    requests = 0
    const rates = [await rate(VOUCHERS, 1, save), await rate(VOUCHERS, 16, save)].map((one) =>
      one.toFixed(0).padStart(5),
    )
    console.log(
      `${name}${books.toLocaleString('en').padStart(8)} vouchers in the books:` +
        `${rates[0]} saved a second,${rates[1]} with 16 clients;  ${requests / (rates.length * VOUCHERS)} request each`,
    )
  }
})

async function fill(db: Database, gid: string, count: number) {
  await db.query(sql`
    insert into "T_outProduct" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', ${gid}::text, 'register_date', 1700000000000 + n,
      'supplier_fid', 'contact-' || n % 99, 'outNumber', 'SPCK24' || lpad((n % 12 + 1)::text, 2, '0') || 1000 + n)
    from generate_series(1, ${count}::int) as n`)
  await db.query(sql`
    insert into "T_outDetail" (doc)
    select jsonb_build_object('_id', lpad(to_hex(n), 24, '0'), 'gid', ${gid}::text, 'register_date', 1700000000000 + n,
      'sid', lpad(to_hex(n), 24, '0'), 'productId', 'goods-' || n % 99, 'oldQuantity', 1)
    from generate_series(1, ${count}::int) as n`)
  for (const table of [sql`"T_outProduct"`, sql`"T_outDetail"`]) await db.query(sql`analyze ${table}`)
}
