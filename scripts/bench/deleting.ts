/** How long it takes to delete an unused article or worker. The server first searches 150,000 records for uses. */
import { openSession } from '#cloud/account/session.ts'
import { name, sql } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { ask } from '../bench-shared/send.js'
import { ms, timeOf } from '../bench-shared/times.ts'

const RECORDS = 150_000
const OTHERS = 30

await onBothDatabases(async ({ name: database, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  const port = await listen()
  // Pairs each table with the field by which its records name an article or a worker. The fields
  // hold named-0 to named-29 and the job numbers run from 1001 to 1030, so none match the record
  // `new` with number 0900 and the search finds no use.
  for (const [tbname, field] of Object.entries({ T_outDetail: 'productId', T_attData: 'jobNum_fid' }))
    await db.query(sql`
      insert into ${name(tbname)} (doc)
      select jsonb_build_object('_id', 'record-' || n, 'gid', ${gid}::text, 'sid', 'voucher-' || n / 5, 'register_date', n,
        ${field}::text, 'named-' || n % ${OTHERS}::int, 'jobNum', 1001 + n % ${OTHERS}::int, 'remark', repeat('备注', 20))
      from generate_series(1, ${RECORDS}::int) as n`)

  // `ask` fails unless the answer is 200, so a refused deletion stops the benchmark instead of
  // passing for a quick one.
  const time = (functionName: string, body: object) => timeOf(() => ask({ port, token }, functionName, body))
  for (const [title, tbname] of Object.entries({ article: 'T_Product', 'member of staff': 'T_staff' })) {
    await db.query(sql`
      insert into ${name(tbname)} (doc) values (jsonb_build_object('_id', 'new', 'gid', ${gid}::text, 'jobNum', '0900'))`)
    const datar = { tbname, matchObj: { _id: 'new', gid } }
    // The order matters: the uses are asked for while the record still exists, then it is deleted.
    const [asked, deleted] = [await time('getUses', datar), await time('ZSGC', { ...datar, M_action: 'ShanChu' })]
    console.log(`${database}deleting: ${title.padEnd(16)}asked in ${ms(asked)}, deleted in ${ms(deleted)}`)
  }
})
