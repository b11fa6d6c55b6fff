/** How long others wait while one user sends the slowest requests, and how much memory his unread answers take. */
import { Agent, request } from 'node:http'
import { connect } from 'node:net'
import { MB } from '#model/files.ts'
import type { Datar } from '#model/request.ts'
import { openSession } from '#cloud/account/session.ts'
import { onBothDatabases } from '../both-databases.ts'
import { costly, fillSales, sales } from '../costly-requests.ts'
import { longestWaitOf } from '../longest-wait.ts'

const many = <T>(count: number, make: (at: number) => T) => Array.from({ length: count }, (_, at) => make(at))

await onBothDatabases(async ({ name: place, db, settings, signIn, listen }) => {
  await fillSales(db)
  const asker = await openSession(db, settings.administrator.id)
  const port = await listen()
  // Keeps connections open between requests, so that later ones are not charged for connecting
  // again.
  const agent = new Agent({ keepAlive: true })

  // Settles with the status once the whole answer has arrived. A refusal by the server therefore
  // counts as a result, and only a failed connection rejects.
  const ask = (datar: Datar, { token }: { token: string }) =>
    new Promise<number>((resolve, reject) => {
      const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` }
      // The body is thrown away but has to be read: without `resume` the `end` event would not
      // come and the promise would stay open.
      const sent = request({ port, path: '/fn/ZSGC', method: 'POST', agent, headers }, (reply) =>
        reply.resume().on('end', () => resolve(reply.statusCode!)),
      )
      // As the whole body is passed to `end`, Node works out the content length itself, unlike in
      // the handwritten requests further down.
      sent.on('error', reject).end(JSON.stringify(datar))
    })

  const others = { port, token: await signIn('other'), body: { ...sales, M_action: 'ChaXun', pageSize: 10 } }
  const longestWait = (work: () => Promise<unknown>) => longestWaitOf(others, work)

  for (const [name, datar] of Object.entries(costly)) {
    // Filled in from inside the measured work, because the result of `longestWait` is about the
    // others alone.
    let [status, took] = [0, 0]
    const alone = await longestWait(async () => {
      const start = performance.now()
      status = await ask(datar, asker)
      took = performance.now() - start
    })
    // The agent has no limit on its sockets, so the three requests go out side by side instead of
    // queuing for one connection. The measurement lasts until the slowest of them is answered.
    const three = await longestWait(() => Promise.all(many(3, () => ask(datar, asker))))
    console.log(
      `${place}${name.padEnd(32)}${status} after ${took.toFixed(0).padStart(6)} ms; ` +
        `others wait ${alone.toFixed(0).padStart(5)} ms, with three at once ${three.toFixed(0).padStart(5)} ms`,
    )
  }

  const before = process.memoryUsage().rss
  // Starts at the level before the requests and can only rise, so the growth printed below is
  // never negative.
  let most = before
  const watch = setInterval(() => (most = Math.max(most, process.memoryUsage().rss)), 20)
  // Turned into text once, since the hundred sockets all send the same body.
  const body = JSON.stringify(costly['every record'])
  const sockets = many(100, () => {
    // Paused before anything arrives, so the answer is left lying in the socket. The empty error
    // listener keeps a broken connection from ending the process.
    const socket = connect(port, '127.0.0.1')
      .pause()
      .on('error', () => {})
    socket.write(
      `POST /fn/ZSGC HTTP/1.1\r\nhost: x\r\nauthorization: Bearer ${asker.token}\r\n` +
        `content-type: application/json\r\ncontent-length: ${Buffer.byteLength(body)}\r\n\r\n${body}`,
    )
    return socket
  })
  // Nothing here waits for the hundred answers; the others are simply observed for 15 seconds
  // while the sockets stay open.
  const wait = await longestWait(() => new Promise((resolve) => setTimeout(resolve, 15_000)))
  clearInterval(watch)
  console.log(
    `${place}a hundred unread answers: ${((most - before) / MB).toFixed(0)} MB; others wait ${wait.toFixed(0)} ms`,
  )
  // Has to come after the measurement, because closing the sockets ends the very load that is
  // being measured.
  for (const socket of sockets) socket.destroy()
  // the server answers this one last: then none of the others is still at work
  await ask({ ...sales, M_action: 'ChaXun', pageSize: 1 }, asker)
  // Closes the connections that the agent still holds open for reuse.
  agent.destroy()
})
