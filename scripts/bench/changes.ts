/**
 * How many changes of goods go through in a second, one after the other and from 16 hands at once, and how long the
 * database's log is after 10,000 that were saved and 10,000 deletions that were tried out and undone. On the embedded
 * database, and on the server that DATABASE_URL names.
 */
import { Agent, request } from 'node:http'
import { MB } from '#model/files.ts'
import { openSession } from '#cloud/account/session.ts'
import { insert, sql } from '#cloud/store/index.ts'
import { onBothDatabases } from '../both-databases.ts'

const GOODS = 500
const CHANGES = 10_000
const HANDS = 16

await onBothDatabases(async ({ name, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  const goods = Array.from({ length: GOODS }, (_, at) => ({ gid, name: `纸 ${at}`, remark: '备注'.repeat(100) }))
  const { ids } = await insert(db, 'T_Product', goods)
  const port = await listen()
  const agent = new Agent({ keepAlive: true, maxSockets: HANDS })

  const post = (path: string, body: object) =>
    new Promise<void>((resolve, reject) => {
      const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
      request({ port, path, method: 'POST', agent, headers }, (reply) =>
        reply.statusCode === 200 ? reply.resume().on('end', resolve) : reject(new Error(`${reply.statusCode}`)),
      )
        .on('error', reject)
        .end(JSON.stringify(body))
    })
  const one = (at: number) => ({ tbname: 'T_Product', matchObj: { _id: ids[at % GOODS], gid } })
  const change = (at: number) => post('/fn/ZSGC', { ...one(at), M_action: 'XiuGai', contentObj: { unitPrice: at } })
  const tryOut = (at: number) => post('/fn/getUses', one(at))

  await rate(change, 1, GOODS)
  const alone = await rate(change, 1, CHANGES / 10)
  const together = await rate(change, HANDS, CHANGES)
  await rate(tryOut, HANDS, CHANGES)
  const [log] = await db.query<{ bytes: number }>(sql`select sum(size) as bytes from pg_ls_waldir()`)
  console.log(
    `${name}${alone.toFixed(0).padStart(6)} changes a second,${together.toFixed(0).padStart(6)} with ${HANDS} at once; ` +
      `the log takes ${(log!.bytes / MB).toFixed(0)} MB`,
  )
  agent.destroy()
})

async function rate(work: (at: number) => Promise<void>, hands: number, times: number) {
  const start = performance.now()
  let next = 0
  const hand = async () => {
    while (next < times) await work(next++)
  }
  await Promise.all(Array.from({ length: hands }, hand))
  return (times * 1000) / (performance.now() - start)
}
