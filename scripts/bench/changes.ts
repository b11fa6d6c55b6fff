/** How many changes of goods go through in a second, and how long saved and refused changes make the database log. */
import { randomBytes } from 'node:crypto'
import { Agent, request } from 'node:http'
import { MB } from '#model/files.ts'
import { openSession } from '#cloud/account/session.ts'
import { insert, sql } from '#cloud/store/index.ts'
import { onBothDatabases } from '../both-databases.ts'

const RECORDS = 200
const CHANGES = 3_000
const LOGGED = 10_000
const CLIENTS = 16

await onBothDatabases(async ({ name: database, db, settings, listen }) => {
  const gid = settings.demoGroupId
  const { token } = await openSession(db, settings.administrator.id)
  const port = await listen()
  const agent = new Agent({ keepAlive: true, maxSockets: CLIENTS })

  /** Stores records, and resolves a function that changes one of them and expects this status. */
  async function prepareChange(tbname: string, remark: () => string, contentObj: object, status = 200) {
    const records = Array.from({ length: RECORDS }, (_, at) => ({ gid, name: `${tbname} ${at}`, remark: remark() }))
    const { ids } = await insert(db, tbname, records)
    return (at: number) =>
      new Promise<void>((resolve, reject) => {
        const matchObj = { _id: ids[at % RECORDS], gid }
        const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
        request({ port, path: '/fn/ZSGC', method: 'POST', agent, headers }, (reply) =>
          reply.statusCode === status ? reply.resume().on('end', resolve) : reject(new Error(`${reply.statusCode}`)),
        )
          .on('error', reject)
          .end(JSON.stringify({ tbname, M_action: 'XiuGai', matchObj, contentObj }))
      })
  }

  const change = await prepareChange('T_Product', () => '备注'.repeat(100), { unitPrice: 3 })
  await rate(change, 1, RECORDS)
  const [alone, together] = [await rate(change, 1, CHANGES / 3), await rate(change, CLIENTS, CHANGES)]

  const long = () => randomBytes(5_000).toString('hex')
  await insert(db, 'T_groupBook', [{ gid, nickname: '重名' }])
  await rate(await prepareChange('T_groupBook', long, { city: '广州' }), CLIENTS, LOGGED)
  await rate(await prepareChange('T_groupBook', long, { nickname: '重名' }, 409), CLIENTS, LOGGED)
  const [log] = await db.query<{ bytes: number }>(sql`select sum(size) as bytes from pg_ls_waldir()`)
  console.log(
    `${database}${alone.toFixed(0).padStart(6)} changes a second,${together.toFixed(0).padStart(6)} with ${CLIENTS} at once; ` +
      `the log takes ${(log!.bytes / MB).toFixed(0)} MB`,
  )
  agent.destroy()
})

async function rate(work: (at: number) => Promise<void>, clients: number, times: number) {
  const start = performance.now()
  let next = 0
  const client = async () => {
    while (next < times) await work(next++)
  }
  await Promise.all(Array.from({ length: clients }, client))
  return (times * 1000) / (performance.now() - start)
}
