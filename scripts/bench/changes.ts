/** How many changes of goods the server stores in a second, and how large the database's write-ahead log gets. */
import { randomBytes } from 'node:crypto'
import { MB } from '#model/files.ts'
import { openSession } from '#cloud/account/session.ts'
import { insert, sql } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { send } from '../bench-shared/send.js'
import { rate } from '../bench-shared/times.ts'

const RECORDS = 200
const CHANGES = 3_000
const LOGGED = 10_000
const CLIENTS = 16

await onBothDatabases(async ({ name: database, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  const port = await listen()

  /** Stores records. Returns a function that changes one of them, and throws unless the server answers `status`. */
  async function prepareChange(tbname: string, remark: () => string, contentObj: object, status = 200) {
    const records = Array.from({ length: RECORDS }, (_, at) => ({ gid, name: `${tbname} ${at}`, remark: remark() }))
    const { ids } = await insert(db, tbname, records)
    return async (at: number) => {
      // Takes the records in turn: change 200 meets the first record again. Clients at work
      // together hold consecutive numbers and so normally change different records.
      const matchObj = { _id: ids[at % RECORDS], gid }
      const answered = await send({ port, token }, 'ZSGC', { tbname, M_action: 'XiuGai', matchObj, contentObj })
      // The error passes through `rate` and ends the benchmark, so refused changes never count as
      // fast ones.
      if (answered !== status) throw new Error(`${answered} instead of ${status}`)
    }
  }

  const change = await prepareChange('T_Product', () => '备注'.repeat(100), { unitPrice: 3 })
  await rate(RECORDS, 1, change) // warms up
  // One client makes 1,000 changes, then 16 clients share 3,000. The `await`s run one after the
  // other, so the two do not disturb each other.
  const [alone, together] = [await rate(CHANGES / 3, 1, change), await rate(CHANGES, CLIENTS, change)]

  // 5,000 random bytes become 10,000 hex digits, which compress far less than a repeated text
  // would.
  const long = () => randomBytes(5_000).toString('hex')
  // Already holds the nickname that the last round tries to set, so each of those changes must be
  // answered with 409.
  await insert(db, 'T_groupBook', [{ gid, nickname: '重名' }])
  await rate(LOGGED, CLIENTS, await prepareChange('T_groupBook', long, { city: '广州' }))
  await rate(LOGGED, CLIENTS, await prepareChange('T_groupBook', long, { nickname: '重名' }, 409))
  // Sums the log files present at this moment, not all bytes ever written, since the database
  // recycles old files.
  const [log] = await db.query<{ bytes: number }>(sql`select sum(size) as bytes from pg_ls_waldir()`)
  console.log(
    `${database}${alone.toFixed(0).padStart(6)} changes a second,${together.toFixed(0).padStart(6)} with ${CLIENTS} at once; ` +
      `the log takes ${(log!.bytes / MB).toFixed(0)} MB`,
  )
})
