/** How long a colleague waits for his list while another user sends requests as large as the server takes. */
import { openSession } from '#cloud/account/session.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { fillSales, sales } from '../bench-shared/slow-queries.ts'
import { longestWaitOf } from '../bench-shared/longest-wait.ts'
import { ask, send } from '../bench-shared/send.js'
import { ms, timeOf } from '../bench-shared/times.ts'
import { hugeValues, fillBooks, hugeRequests, type Request } from '../bench-shared/huge-requests.ts'

const DURATION = 1000

const functions = Object.keys(import.meta.glob(['/cloud/functions/*.ts', '!/cloud/functions/*.test.ts'])).map((file) =>
  file.slice('/cloud/functions/'.length, -'.ts'.length),
)

await onBothDatabases(async ({ name: database, db, settings, signIn, listen }) => {
  await fillSales(db)
  // lifts the limit on what a user can store in a day, which these requests would soon reach
  settings.writeSpace = settings.demoWriteSpace = Infinity
  const port = await listen()
  const colleague = { port, token: await signIn('other'), body: { ...sales, M_action: 'ChaXun', pageSize: 10 } }

  async function measure({ name, body }: Request, token = '', duration = DURATION) {
    let [status, longest, times] = [0, 0, 0]
    const wait = await longestWaitOf(colleague, async () => {
      for (const end = performance.now() + duration; performance.now() < end; times++) {
        const one = body.replace('§', String(times))
        const time = await timeOf(async () => (status = await send({ port, token }, name, one)))
        longest = Math.max(longest, time)
      }
    })
    return { status, longest, wait, times }
  }

  const print = (who: string, what: string, { status, longest, wait, times }: Awaited<ReturnType<typeof measure>>) =>
    console.log(
      `${database}${who.padEnd(8)}${what.padEnd(40)}${status} after ${ms(longest).padStart(8)} at most, ` +
        `${String(times).padStart(4)} times; a colleague waits ${ms(wait).padStart(8)}`,
    )

  for (const name of functions) {
    const outcomes = []
    for (const value of Object.values(hugeValues))
      outcomes.push(await measure({ name, body: `{"tbname":"T_outProduct","gid":${value}}` }, '', DURATION / 5))
    print('visitor', `${name}: 8 MB of one value`, outcomes.sort((one, other) => other.longest - one.longest)[0]!)
  }

  const boss = await signIn('boss')
  const company = { tbname: 'T_group', M_action: 'TianJia', contentObj: { groupname: '甲公司' } }
  const founded = await ask({ port, token: boss }, 'ZSGC', company)
  const trial = (await openSession(db, settings.demo.id)).token
  for (const [who, token, gid] of [
    ['trial', trial, settings.demoGroupId],
    ['founder', boss, founded.data.id],
  ]) {
    await fillBooks(db, gid)
    for (const [what, one] of Object.entries(hugeRequests(gid))) print(who, what, await measure(one, token))
  }
})
