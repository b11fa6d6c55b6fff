import pg from 'pg'
import type { Driver, Session } from './database.ts'
import { openListener } from './listener.ts'
import { isOutOfReach } from './unreachable.ts'

/** By these types the driver returns sums and counts as numbers. Without them it returns texts. */
const numbers: Record<number, (text: string) => unknown> = { 20: Number, 1700: Number }
const types = {
  getTypeParser: ((oid: number, format?: 'text') =>
    numbers[oid] ?? pg.types.getTypeParser(oid, format)) as typeof pg.types.getTypeParser,
}

const CONCURRENCY = 20
/** Milliseconds after which a slow query is ended. The app gives up its request after the same time. */
const LONGEST = 60_000
/**
 * Milliseconds after which PostgreSQL ends a transaction that gets no further statement. Otherwise a process that has
 * frozen would keep its locks.
 */
const LONGEST_SILENCE = 15_000

/** Connects to a PostgreSQL server that is running; `unlimited` is for work that may take hours. */
export function openServer(url: string, { unlimited = false } = {}): Driver {
  const pool = new pg.Pool({
    connectionString: url,
    types,
    max: CONCURRENCY,
    connectionTimeoutMillis: 10_000,
    keepAlive: true,
    // PostgreSQL ends slow queries; if it no longer runs, the driver ends them a little later
    ...(!unlimited && {
      statement_timeout: LONGEST,
      query_timeout: LONGEST + 5000,
      idle_in_transaction_session_timeout: LONGEST_SILENCE,
    }),
    // compiling a statement takes longer than answering it
    options: '-c jit=off',
  })
  // a connection that breaks must not end the process: it is enough that its query fails
  pool.on('error', () => {})
  pool.on('connect', (client) => client.on('error', () => {}))
  const listener = openListener(url)
  const driversWithoutLimit = new Set<Driver>()

  return {
    ...sessionOver(pool),
    async transaction(work) {
      const client = await pool.connect()
      let connectionError: Error | undefined
      try {
        await client.query('begin')
        const result = await work(sessionOver(client))
        await client.query('commit')
        return result
      } catch (error) {
        if (isOutOfReach(error)) connectionError = error as Error
        else await client.query('rollback').catch((gone) => (connectionError = gone))
        throw error
      } finally {
        client.release(connectionError)
      }
    },
    concurrency: CONCURRENCY,
    listen: listener.listen,
    async withoutTimeLimit(work) {
      const unlimitedDriver = openServer(url, { unlimited: true })
      driversWithoutLimit.add(unlimitedDriver)
      try {
        return await work(unlimitedDriver)
      } finally {
        if (driversWithoutLimit.delete(unlimitedDriver)) await unlimitedDriver.close()
      }
    },
    async close() {
      const unlimitedDrivers = [...driversWithoutLimit]
      driversWithoutLimit.clear()
      await Promise.all([listener.close(), pool.end(), ...unlimitedDrivers.map((one) => one.close())])
    },
  }
}

const sessionOver = (client: pg.Pool | pg.PoolClient): Session => ({
  run: async (text, values) =>
    (await client.query({ name: values.some(isLong) ? undefined : nameOf(text), text, values })).rows,
  script: (text) => client.query(text),
})

/** Statements with a long value, such as a list of ids, are not prepared: a plan made without the value is slow. */
const isLong = (value: string | null) => value !== null && value.length > 1000

const MOST_PREPARED = 100
/** Characters. Statements of the app have 3,000 at most; longer ones from hand-made requests would fill the memory. */
const LONGEST_PREPARED = 4_000
/** How often each statement was run. From the third time on it has a name, so that connections keep it prepared. */
const statements = new Map<string, { times: number; name?: string }>()
let preparedCount = 0

function nameOf(text: string): string | undefined {
  if (text.length > LONGEST_PREPARED) return
  const statement = statements.get(text) ?? { times: 0 }
  if (!statement.times) {
    if (statements.size > 10 * MOST_PREPARED)
      for (const [one, { name }] of statements) if (!name) statements.delete(one)
    statements.set(text, statement)
  }
  if (++statement.times > 2 && !statement.name && preparedCount < MOST_PREPARED)
    statement.name = `kept ${++preparedCount}`
  return statement.name
}
