/**
 * How long a user waits while another user sends the slowest queries, and how much memory the server needs if a device
 * asks for many answers and reads none of them.
 */
import { connect } from 'node:net'
import { MB } from '#model/files.ts'
import { openSession } from '#cloud/account/session.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { fillSales, sales, slowQueries } from '../bench-shared/slow-queries.ts'
import { longestWaitOf } from '../bench-shared/longest-wait.ts'
import { send } from '../bench-shared/send.js'
import { ms, timeOf } from '../bench-shared/times.ts'

/**
 * Calls `make` with 0, 1, 2 and so on in one synchronous pass, so requests made this way are all
 * started before the first of them can finish.
 */
const many = <T>(count: number, make: (at: number) => T) => Array.from({ length: count }, (_, at) => make(at))

/**
 * Writes the request by hand on a bare socket that is paused from the start. Nothing takes the
 * answer out of the socket, so once the system's buffers are full the rest has to stay with the
 * sender. The error listener matters too: without one, a connection reset would throw and end the
 * whole run.
 */
function askWithoutReading(port: number, token: string, body: string) {
  const socket = connect(port, '127.0.0.1')
    .pause()
    .on('error', () => {})
  // Node keeps this text until the connection is made. The length has to be in bytes: a Chinese
  // character is one character in the string but three bytes in UTF-8, and a count of characters
  // would cut the body short.
  socket.write(
    `POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\nauthorization: Bearer ${token}\r\n` +
      `content-type: application/json\r\ncontent-length: ${Buffer.byteLength(body)}\r\n\r\n${body}`,
  )
  return socket
}

await onBothDatabases(async ({ name: place, db, settings, signIn, listen }) => {
  await fillSales(db)
  const { token } = await openSession(db, settings.administrator.id)
  const port = await listen()
  const asker = { port, token }
  const otherUser = { port, token: await signIn('other'), body: { ...sales, M_action: 'ChaXun', pageSize: 10 } }
  const longestWait = (work: () => Promise<unknown>) => longestWaitOf(otherUser, work)

  for (const [name, datar] of Object.entries(slowQueries)) {
    // `longestWait` returns only the other user's wait, so the work hands out its own status and
    // duration through these two variables.
    let [status, took] = [0, 0]
    const alone = await longestWait(async () => {
      took = await timeOf(async () => (status = await send(asker, 'ZSGC', datar)))
    })
    const three = await longestWait(() => Promise.all(many(3, () => send(asker, 'ZSGC', datar))))
    console.log(
      `${place}${name.padEnd(36)}${status} after ${ms(took).padStart(9)}; ` +
        `others wait ${ms(alone).padStart(8)}, with three at once ${ms(three).padStart(8)}`,
    )
  }

  const before = process.memoryUsage().rss
  let most = before
  // The figure is for this whole process, sampled every 20 ms. A peak between two samples is
  // missed, and no sample is taken while the event loop is busy.
  const watch = setInterval(() => (most = Math.max(most, process.memoryUsage().rss)), 20)
  const sockets = many(100, () => askWithoutReading(port, token, JSON.stringify(slowQueries['most sales'])))
  const wait = await longestWait(() => new Promise((resolve) => setTimeout(resolve, 15_000)))
  clearInterval(watch)
  console.log(`${place}a hundred unread answers: ${((most - before) / MB).toFixed(0)} MB; others wait ${ms(wait)}`)
  // Gives up the unread answers first, so that the closing request does not have to compete with
  // connections that nobody reads.
  for (const socket of sockets) socket.destroy()
  // waits for the requests above, since the server answers this one last
  await send(asker, 'ZSGC', { ...sales, M_action: 'ChaXun', pageSize: 1 })
})
