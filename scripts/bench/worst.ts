/** How long a colleague waits for his list while another user sends the server the worst requests that he can. */
import { Agent, request } from 'node:http'
import { openSession } from '#cloud/account/session.ts'
import { onBothDatabases } from '../both-databases.ts'
import { fillSales, sales } from '../costly-requests.ts'
import { longestWaitOf } from '../longest-wait.ts'
import { hugeValues, fillBooks, worstFor, type Request } from '../worst-requests.ts'

const DURATION = 1000

/**
 * Vite replaces this call with the list of matching files, so the patterns must be literal text
 * and the script must run through Vite. Cutting off the folder and the ending turns
 * `/cloud/functions/salary.ts` into `salary`.
 */
const functions = Object.keys(import.meta.glob(['/cloud/functions/*.ts', '!/cloud/functions/*.test.ts'])).map((file) =>
  file.slice('/cloud/functions/'.length, -'.ts'.length),
)

await onBothDatabases(async ({ name: place, db, settings, signIn, listen }) => {
  await fillSales(db)
  // the server would soon refuse a user who has stored all that he may in a day
  settings.writeSpace = settings.demoWriteSpace = Infinity
  const port = await listen()
  const colleague = { port, token: await signIn('other'), body: { ...sales, M_action: 'ChaXun', pageSize: 10 } }
  // With a single socket the requests of the costly user go one after another, while the
  // colleague's do not pass through this agent.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })

  const send = ({ name, body }: Request, token: string) =>
    new Promise<{ status: number; text: string }>((resolve, reject) => {
      // A falsy token spreads to nothing, and the request then carries no authorization header.
      const headers = { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) }
      const sent = request({ port, path: `/fn/${name}`, method: 'POST', agent, headers }, (reply) => {
        let text = ''
        reply.on('data', (piece) => (text += piece)).on('end', () => resolve({ status: reply.statusCode!, text }))
      })
      sent.on('error', reject).end(body)
    })

  // Repeats one request until `long` milliseconds have passed. The clock is looked at only before
  // a request, so one that takes three seconds is sent once and runs past the limit. The status
  // returned is that of the last request, whereas `longest` covers all of them.
  async function measure({ name, body }: Request, token = '', long = DURATION) {
    let [status, longest, times] = [0, 0, 0]
    const wait = await longestWaitOf(colleague, async () => {
      for (const end = performance.now() + long; performance.now() < end; times++) {
        // Puts the number of the round in place of the first `§`, so that such a body differs each
        // time: 0, then 1, then 2. A body without the sign is sent unchanged.
        const one = { name, body: body.replace('§', String(times)) }
        const begin = performance.now()
        ;({ status } = await send(one, token))
        longest = Math.max(longest, performance.now() - begin)
      }
    })
    return { status, longest, wait, times }
  }

  const print = (who: string, what: string, { status, longest, wait, times }: Awaited<ReturnType<typeof measure>>) =>
    console.log(
      `${place}${who.padEnd(8)}${what.padEnd(40)}${status} after ${longest.toFixed(0).padStart(5)} ms at most, ` +
        `${String(times).padStart(4)} times; a colleague waits ${wait.toFixed(0).padStart(5)} ms`,
    )

  for (const name of functions) {
    const outcomes = []
    // Every value gets a fifth of the usual time, 200 ms, since this is repeated for each
    // function. The value is put into the body as it stands, without quotes around it.
    for (const value of Object.values(hugeValues))
      outcomes.push(await measure({ name, body: `{"tbname":"T_outProduct","gid":${value}}` }, '', DURATION / 5))
    // Sorts the slowest to the front and prints that one alone, which needs at least one entry in
    // `hugeValues`.
    print('visitor', `${name}: 8 MB of one value`, outcomes.sort((one, other) => other.longest - one.longest)[0]!)
  }

  const boss = await signIn('boss')
  const company = { tbname: 'T_group', M_action: 'TianJia', contentObj: { groupname: '甲公司' } }
  // The company has to be founded before the loop below, which takes its id from this answer.
  const founded = await send({ name: 'ZSGC', body: JSON.stringify(company) }, boss)
  const trial = (await openSession(db, settings.demo.id)).token
  for (const [who, token, gid] of [
    ['trial', trial, settings.demoGroupId],
    ['founder', boss, JSON.parse(founded.text).data.id],
  ]) {
    // The books must be there before the measurements, since the requests are made for this very
    // company.
    await fillBooks(db, gid)
    for (const [what, one] of Object.entries(worstFor(gid))) print(who, what, await measure(one, token))
  }
  agent.destroy()
})
