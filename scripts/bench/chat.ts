/** How many chat messages go through in a second, and how long each takes from its sender to its receiver. */
import { WebSocket } from 'ws'
import type { Received } from '#model/chat.ts'
import { openSession, ticketFor } from '#cloud/account/session.ts'
import { sql, type Database } from '#cloud/store/index.ts'
import { onBothDatabases } from '../bench-shared/both-databases.ts'
import { fillMessages, fillPeople, MESSAGE, partnerOf, personOf } from '../bench-shared/chats.ts'
import { ask } from '../bench-shared/send.js'

const OLD_MESSAGES = 5000

await onBothDatabases(async ({ name, db, isEmbedded, listen }) => {
  // the embedded database serves a single firm
  const people = isEmbedded ? 100 : 1000
  // One person in five writes: 200 of 1000 with 2000 messages, or 20 of 100 with 200 messages.
  const writers = people / 5
  const messages = writers * 10
  await fill(db, people, writers)
  const port = await listen()

  /** `underWay[n]` has the sending times of all messages that person `n` has not received yet. */
  const underWay = Array.from({ length: people + 1 }, (): number[] => [])
  const deliveryTimes: number[] = []

  // Resolves once the socket is open. From then on, each notice from the partner makes this person
  // fetch the news by a request of its own.
  async function connect(n: number) {
    const { token } = await openSession(db, personOf(n))
    const socket = new WebSocket(`ws://127.0.0.1:${port}/socket?ticket=${ticketFor(token)}`, [
      `${personOf(n)}|H5|HTML|`,
    ])
    // A failed fetch matters only while messages to this person are still under way. If so, the
    // error is thrown on, and as nobody handles it, Node ends the benchmark.
    const failUnlessAllArrived = (error: unknown) => {
      if (underWay[n]!.length) throw error
    }
    let since = Date.now()
    let isReceiving = false
    let hasNews = false
    // Keeps one fetch at a time for each person. Notices that come in meanwhile only set
    // `hasNews`: ten of them during one fetch lead to one further round, not ten.
    const receive = async () => {
      hasNews = true
      if (isReceiving) return
      isReceiving = true
      while (hasNews) {
        // Cleared before asking, so that a notice during the request is not lost.
        hasNews = false
        const news = await ask<Received>({ port, token }, 'receiveChat', { since })
        since = news.at
        // `||=` keeps a notice that has come in meanwhile, and `isMore` fetches the rest of a long
        // answer.
        hasNews ||= news.isMore
        // Matches messages by order alone: the `count` received ones are taken to be the ones sent
        // earliest.
        for (const sent of underWay[n]!.splice(0, news.count)) deliveryTimes.push(performance.now() - sent)
      }
      isReceiving = false
    }
    socket.on(
      'message',
      (data) => String(data).startsWith(`${personOf(partnerOf(n))}|€`) && void receive().catch(failUnlessAllArrived),
    )
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    return { n, token, socket }
  }

  const connected: Awaited<ReturnType<typeof connect>>[] = []
  for (let n = 1; n <= people; n++) connected.push(await connect(n))

  // First a single writer, then all writers at once, over the same connections.
  for (const busy of [1, writers]) {
    // Emptied in place, since the receivers of every connection push into this same array.
    deliveryTimes.splice(0)
    let messagesLeft = busy === 1 ? 50 : messages
    const start = performance.now()
    await Promise.all(
      connected.slice(0, busy).map(async ({ n, token }) => {
        // The writers share one counter. It goes down before the first `await` in each round, so
        // no two writers take the same number, and 50 messages are numbered 49 to 0.
        while (messagesLeft-- > 0) {
          const content = `${busy} ${messagesLeft}`
          // Noted before the request, because the receiver may fetch the message before the sender
          // has its answer.
          underWay[partnerOf(n)]!.push(performance.now())
          const item = { hasBeenSentId: `send ${content}`, content, contentType: 1, createTime: Date.now() }
          await ask({ port, token }, 'sendChat', { receiver: personOf(partnerOf(n)), item })
        }
      }),
    )
    // Taken when the last sending is answered; the wait for late arrivals below does not lower the
    // rate, but it completes the delivery times.
    const seconds = (performance.now() - start) / 1000
    while (underWay.some((sent) => sent.length)) await new Promise((resolve) => setTimeout(resolve, 10))
    deliveryTimes.sort((a, b) => a - b)
    // Picks from the sorted times: of 50, the half is at index 25 and 19 of 20 at index 47.
    const within = (part: number) => deliveryTimes[Math.floor(deliveryTimes.length * part)]!.toFixed(0).padStart(4)
    console.log(
      `${name}${String(people).padStart(4)} connected, ${String(busy).padStart(3)} writing: ` +
        `${(deliveryTimes.length / seconds).toFixed(0).padStart(4)} messages a second, received after${within(0.5)} ms, 19 of 20 within${within(0.95)} ms`,
    )
  }
  for (const { socket } of connected) socket.terminate()
})

/**
 * Gives each writer a history in both tables of messages and people before the clock starts. The
 * old messages are dated 1700000000000 and a little later, long before the `since` of any
 * connection.
 */
async function fill(db: Database, people: number, writers: number) {
  await fillPeople(db, people)
  for (let n = 1; n <= writers; n++) {
    await fillMessages(db, personOf(n), OLD_MESSAGES)
    await db.query(sql`
      insert into "T_message" (doc)
      select jsonb_build_object('_id', ${n}::int || '-' || at, 'sendUsid', ${personOf(partnerOf(n))}::text, 'order', '',
        'content', ${MESSAGE}::text, 'contentType', 1, 'receiptUsid', ${personOf(n)}::text, 'gid', '',
        'receipTime', 1700000000000 + at, 'register_date', 1700000000000 + at)
      from generate_series(1, ${OLD_MESSAGES}::int) as at`)
  }
  for (const table of [sql`"T_message"`, sql`"T_friend"`, sql`"T_friendLog"`]) await db.query(sql`analyze ${table}`)
}
