import pg from 'pg'
import type { Driver, Session } from './database.ts'

/** Sums and counts come as numbers; money with its cents fits. */
const numbers: Record<number, (text: string) => unknown> = { 20: Number, 1700: Number }
const types = {
  getTypeParser: ((oid: number, format?: 'text') =>
    numbers[oid] ?? pg.types.getTypeParser(oid, format)) as typeof pg.types.getTypeParser,
}

const LANES = 20

export function openServer(url: string): Driver {
  const pool = new pg.Pool({
    connectionString: url,
    types,
    max: LANES,
    connectionTimeoutMillis: 10_000,
    // the app gives up after 60 s, and so do we
    statement_timeout: 60_000,
    // compiling a statement takes longer than answering it
    options: '-c jit=off',
  })
  // a connection that breaks fails its query, not the process
  pool.on('error', () => {})
  pool.on('connect', (client) => client.on('error', () => {}))
  const ear = openEar(url)

  return {
    ...sessionOver(pool),
    async transaction(work) {
      const client = await pool.connect()
      let broken: Error | undefined
      try {
        await client.query('begin')
        const result = await work(sessionOver(client))
        await client.query('commit')
        return result
      } catch (error) {
        await client.query('rollback').catch((gone) => (broken = gone))
        throw error
      } finally {
        client.release(broken)
      }
    },
    lanes: LANES,
    listen: ear.listen,
    async close() {
      await ear.close()
      await pool.end()
    },
  }
}

const sessionOver = (client: pg.Pool | pg.PoolClient): Session => ({
  run: async (text, values) => (await client.query({ name: nameOf(text), text, values })).rows,
  script: (text) => client.query(text),
})

/** Each connection keeps so many statements, understood once. */
const MOST_KEPT = 100
/** Characters; the app's own have three thousand at most, and a hundred made by hand would fill the server's memory. */
const LONGEST_KEPT = 4_000
/** How often a statement came so far, by its text; from the third time on it has a name. */
const known = new Map<string, { times: number; name?: string }>()
let kept = 0

function nameOf(text: string): string | undefined {
  if (text.length > LONGEST_KEPT) return
  const statement = known.get(text) ?? { times: 0 }
  if (!statement.times) {
    if (known.size > 10 * MOST_KEPT) for (const [one, { name }] of known) if (!name) known.delete(one)
    known.set(text, statement)
  }
  if (++statement.times > 2 && !statement.name && kept < MOST_KEPT) statement.name = `kept ${++kept}`
  return statement.name
}

/** One connection of its own that hears the news, and comes back when it was lost. */
function openEar(url: string) {
  const heard = new Map<string, Set<(payload: string) => void>>()
  let client: Promise<pg.Client> | undefined
  let closed = false

  async function connect() {
    const fresh = new pg.Client({ connectionString: url, keepAlive: true })
    fresh.on('notification', ({ channel, payload }) => heard.get(channel)?.forEach((tell) => tell(payload ?? '')))
    fresh.on('error', () => {})
    fresh.once('end', () => {
      client = undefined
      if (!closed && heard.size) setTimeout(() => void connected().catch(() => {}), 1000).unref()
    })
    await fresh.connect()
    for (const channel of heard.keys()) await fresh.query(`listen ${pg.escapeIdentifier(channel)}`)
    return fresh
  }

  const connected = () =>
    (client ??= connect().catch((error) => {
      client = undefined
      throw error
    }))

  return {
    async listen(channel: string, tell: (payload: string) => void) {
      const others = heard.get(channel) ?? new Set()
      heard.set(channel, others.add(tell))
      await (await connected()).query(`listen ${pg.escapeIdentifier(channel)}`)
      return async () => {
        others.delete(tell)
      }
    },
    async close() {
      closed = true
      await (await client?.catch(() => undefined))?.end()
    },
  }
}
