/** How long other users wait while one user changes huge records, or opens crowds of connections and leaves them open. */
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { DAY } from '#model/clock.ts'
import { MB } from '#model/files.ts'
import { openSession } from '#cloud/account/session.ts'
import { sql, type Database } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { lastMonth } from '../demo/time.ts'
import { longestWaitOf } from '../bench-shared/longest-wait.ts'
import { send } from '../bench-shared/send.js'
import { ms, timeOf } from '../bench-shared/times.ts'

const FRIENDS = 500
/**
 * Letters in the remark of one friend; 500 friends make 950 MB of text before compression.
 */
const LONG = 1_900_000
/**
 * Spread over 200 job numbers, that is 4,500 punches for each.
 */
const PUNCHES = 900_000
const STAFF = 200

await onBothDatabases(async ({ name, db, settings, signIn, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  // The burdens run under the administrator's token; the waiting user and the reader have sessions
  // of their own, so their times show what one user does to others.
  const [waiting, reading] = [await signIn('waiting'), await signIn('reading')]
  const { start: salaryDate } = lastMonth()
  await fill(db, gid, settings.administrator.id, salaryDate)
  const port = await listen()
  const body = { tbname: 'T_outProduct', M_action: 'ChaXun', matchObj: { gid }, pageSize: 10 }
  // Goes to the repeating thread as it is. It names no function or interval, so the defaults there
  // apply: a `ZSGC` request every 50 ms.
  const otherUser = { port, token: waiting, body }

  // `name` is the server function here and hides the database's name from outside. `timeOf`
  // returns only the time, so the status leaves through a variable. `send` does not fail on a
  // refusal, which therefore shows up in the text, as in "413 after 20 ms".
  async function request(name: string, body: object, by = token): Promise<string> {
    let status = 0
    const time = await timeOf(async () => (status = await send({ port, token: by }, name, body)))
    return `${status} after ${ms(time)}`
  }

  // `longestWaitOf` returns only the other user's wait, so the outcome of the work is caught in a
  // variable on the way.
  async function measure(what: string, work: () => Promise<string>) {
    let outcome = ''
    const wait = await longestWaitOf(otherUser, async () => (outcome = await work()))
    console.log(`${name}${what.padEnd(42)}${outcome}; others wait ${ms(wait)}`)
  }

  const friends = { tbname: 'T_friend', matchObj: { remark: { $ne: '' } } }
  // Must come before the deletion, which takes away the same friends. It leaves `remark` alone, so
  // the filter still finds them afterwards.
  await measure('a change of 500 friends of 1.9 MB each', () =>
    request('ZSGC', { ...friends, M_action: 'XiuGai', contentObj: { log: [], label: '改' } }),
  )
  await measure('the deletion of these friends', () => request('ZSGC', { ...friends, M_action: 'ShanChu' }))
  await measure('a sheet of 900,000 made-up punches', () => request('getAttData', { gid, salaryDate }))
  /** Opens `count` connections that send `text` and read no answer. After `toConnect` ms it runs `work` beside them. */
  async function besideCrowd(count: number, text: string, toConnect: number, work: () => Promise<string>) {
    const crowd = new Worker('./scripts/bench-shared/crowd.js', { workerData: { port, count, text } })
    // Nothing reports that the crowd is connected; the work simply begins after this time. More
    // connections need a longer one.
    await new Promise((resolve) => setTimeout(resolve, toConnect))
    const outcome = await work()
    crowd.postMessage('enough')
    // Waits for the thread to end, so that this crowd does not weigh on the next measurement.
    await once(crowd, 'exit')
    return outcome
  }
  // Writes the raw head of a request. `length` is what the request promises, which may be more
  // than the crowd sends; the empty line at the end closes the head.
  const head = (path: string, length: number) =>
    `POST ${path} HTTP/1.1\r\nhost: x\r\nauthorization: Bearer ${token}\r\ncontent-type: application/json\r\ncontent-length: ${length}\r\n\r\n`

  const goods = Array.from({ length: 1000 }, (_, at) => ({ gid, name: `商品 ${at}`, remark: '备注'.repeat(50) }))
  // Each connection promises 8 MB but sends a single brace, so the server is left waiting for the
  // rest while another request imports 1000 articles.
  await measure('80 requests of 8 MB that never end', () =>
    besideCrowd(80, `${head('/fn/ZSGC', 8 * MB)}{`, 1000, async () => {
      const outcome = await request('ZSGC', { tbname: 'T_Product', M_action: 'TianJia', contentObj: goods })
      return `an import: ${outcome}`
    }),
  )
  // The work returns at once, so the load is the crowd itself, during the 3 seconds it has to
  // connect.
  await measure('3,000 uploads that begin at once', () =>
    besideCrowd(3000, `${head('/files/?name=x.png', MB)}x`, 3000, async () => ''),
  )
  const punches = { tbname: 'T_attData', M_action: 'ChaXun', matchObj: { gid } }
  // Its length becomes the `content-length`, which counts bytes. Characters and bytes agree only
  // as long as this text is plain ASCII.
  const all = JSON.stringify({ ...punches, pageSize: 60_000 })
  // These requests are complete and ask for 60,000 punches each, but nobody takes the answers.
  // Meanwhile a different user asks for 5000 punches.
  await measure('100 long answers that nobody reads', () =>
    besideCrowd(100, head('/fn/ZSGC', all.length) + all, 10_000, async () => {
      const outcome = await request('ZSGC', { ...punches, pageSize: 5000 }, reading)
      return `another one: ${outcome}`
    }),
  )
})

async function fill(db: Database, gid: string, uid: string, month: number) {
  // the remarks repeat one letter: the database compresses them, which saves a gigabyte of the disk
  await db.query(sql`
    insert into "T_friend" (doc)
    select jsonb_build_object('_id', 'friend-' || n, 'uid', ${uid}::text, 'remark', repeat('x', ${LONG}::int), 'register_date', n)
    from generate_series(1, ${FRIENDS}::int) as n`)
  await db.query(sql`
    insert into "T_staff" (doc)
    select jsonb_build_object('_id', 'staff-' || n, 'gid', ${gid}::text, 'name', '员工 ' || n, 'jobNum', n, 'state', '1')
    from generate_series(1, ${STAFF}::int) as n`)
  // `n * 1000` is reckoned in 32-bit integers: 900,000 punches reach 900,000,000, below the limit
  // of 2,147,483,647. More than 2,147,483 punches would overflow. The remainder keeps the times
  // within 20 days from the second day of the month.
  await db.query(sql`
    insert into "T_attData" (doc)
    select jsonb_build_object('_id', 'punch-' || n, 'gid', ${gid}::text, 'jobNum', n % ${STAFF}::int,
      'attTime', ${month}::bigint + ${DAY}::bigint + n * 1000 % (20 * ${DAY}::bigint))
    from generate_series(1, ${PUNCHES}::int) as n`)
  // Lets the planner know about the new rows before the sheet is measured.
  await db.query(sql`analyze "T_attData"`)
}
