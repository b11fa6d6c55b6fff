import pg from 'pg'
import type { Driver, Session } from './database.ts'
import { openListener } from './listener.ts'
import { isOutOfReach } from './reach.ts'

/** Sums and counts come as numbers; money with its cents fits. */
const numbers: Record<number, (text: string) => unknown> = { 20: Number, 1700: Number }
const types = {
  getTypeParser: ((oid: number, format?: 'text') =>
    numbers[oid] ?? pg.types.getTypeParser(oid, format)) as typeof pg.types.getTypeParser,
}

const CONCURRENCY = 20
/** The app gives up after 60 s, and so do we. */
const LONGEST = 60_000
/** A process that freezes in the middle of a transaction, or loses its machine, keeps others from what it has changed. */
const LONGEST_SILENCE = 15_000

/** Without `unlimited` no question may take longer than its asker waits. */
export function openServer(url: string, { unlimited = false } = {}): Driver {
  const pool = new pg.Pool({
    connectionString: url,
    types,
    max: CONCURRENCY,
    connectionTimeoutMillis: 10_000,
    keepAlive: true,
    // one that has lost its power ends nothing: then we do
    ...(!unlimited && {
      statement_timeout: LONGEST,
      query_timeout: LONGEST + 5000,
      idle_in_transaction_session_timeout: LONGEST_SILENCE,
    }),
    // compiling a statement takes longer than answering it
    options: '-c jit=off',
  })
  // a connection that breaks fails its query, not the process
  pool.on('error', () => {})
  pool.on('connect', (client) => client.on('error', () => {}))
  const listener = openListener(url)
  const unhurried = new Set<Driver>()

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
        if (isOutOfReach(error)) broken = error as Error
        else await client.query('rollback').catch((gone) => (broken = gone))
        throw error
      } finally {
        client.release(broken)
      }
    },
    concurrency: CONCURRENCY,
    listen: listener.listen,
    async unhurried(work) {
      const own = openServer(url, { unlimited: true })
      unhurried.add(own)
      try {
        return await work(own)
      } finally {
        if (unhurried.delete(own)) await own.close()
      }
    },
    async close() {
      const others = [...unhurried]
      unhurried.clear()
      await Promise.all([listener.close(), pool.end(), ...others.map((one) => one.close())])
    },
  }
}

const sessionOver = (client: pg.Pool | pg.PoolClient): Session => ({
  run: async (text, values) =>
    (await client.query({ name: values.some(isLong) ? undefined : nameOf(text), text, values })).rows,
  script: (text) => client.query(text),
})

/** What is looked for among thousands is found at once only where the planner knows them. */
const isLong = (value: string | null) => value !== null && value.length > 1000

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
