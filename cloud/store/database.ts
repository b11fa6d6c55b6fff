import { AsyncLocalStorage } from 'node:async_hooks'
import { migrate } from './migrate.ts'
import { unreachable } from './unreachable.ts'
import { flat, sql } from './sql.ts'
import type { Database, Indexed } from './types.ts'

export interface Where {
  /** The address of a PostgreSQL server, which any number of processes may share. */
  url?: string
  /** The folder of an embedded database, for one process. Without `url` and `dataDir` the database is in memory. */
  dataDir?: string
  /** The content with which a database in memory starts. */
  image?: Blob
}

export interface Session {
  run(text: string, values: (string | null)[]): Promise<unknown[]>
  /** Runs several statements without values. */
  script(text: string): Promise<unknown>
}

export interface Driver extends Session {
  transaction<T>(work: (session: Session) => Promise<T>): Promise<T>
  listen: Database['listen']
  withoutTimeLimit<T>(work: (driver: Driver) => Promise<T>): Promise<T>
  close(): Promise<void>
  concurrency: number
}

export async function openDatabase({ url, dataDir, image }: Where = {}): Promise<Database> {
  const driver = url
    ? (await import('./server.ts')).openServer(url)
    : await (await import('./embedded.ts')).openEmbedded(dataDir, image)
  try {
    if (url)
      await driver.run('select', []).catch((error) => {
        throw unreachable(url, error)
      })
    await driver.withoutTimeLimit(migrate)
    return databaseOn(driver)
  } catch (error) {
    await driver.close()
    throw error
  }
}

function databaseOn(driver: Driver): Database {
  const collections = new Map<string, Indexed>()
  const currentTransaction = new AsyncLocalStorage<{ isOpen: boolean }>()

  /**
   * Inside a transaction only `tx` may query. On a PostgreSQL server, a query by `db` would not be part of the
   * transaction. In the embedded database the two would wait for each other.
   */
  const refuseDuringTransaction = () => {
    if (currentTransaction.getStore()?.isOpen)
      throw new Error('A query beside the open transaction: use the one that was handed in')
  }

  const database: Database = {
    collections,
    async query<Row>(statement: Parameters<Database['query']>[0]) {
      refuseDuringTransaction()
      const { text, values } = flat(statement)
      return (await driver.run(text, values)) as Row[]
    },
    async transaction(work) {
      refuseDuringTransaction()
      const state = { isOpen: true }
      return driver.transaction((session) =>
        currentTransaction.run(state, async () => {
          const { tx, throwIfFailed } = transactionOn(session, database)
          try {
            const result = await work(tx)
            throwIfFailed()
            return result
          } finally {
            state.isOpen = false
          }
        }),
      )
    },
    notify: (channel, payload) => notify(database, channel, payload),
    listen: driver.listen,
    withoutTimeLimit: (work) => driver.withoutTimeLimit((own) => work(databaseOn(own))),
    close: driver.close,
    concurrency: driver.concurrency,
  }
  return database
}

function transactionOn(session: Session, database: Database) {
  let failure: { error: unknown } | undefined
  const tx: Database = {
    ...database,
    async query<Row>(statement: Parameters<Database['query']>[0]) {
      const { text, values } = flat(statement)
      try {
        return (await session.run(text, values)) as Row[]
      } catch (error) {
        failure ??= { error }
        throw error
      }
    },
    transaction: (work) => work(tx),
    notify: (channel, payload) => notify(tx, channel, payload),
  }
  /** After a failed statement a commit undoes the transaction, and PostgreSQL reports no error. */
  const throwIfFailed = () => {
    if (failure) throw failure.error
  }
  return { tx, throwIfFailed }
}

async function notify(db: Database, channel: string, payload: string) {
  await db.query(sql`select pg_notify(${channel}::text, ${payload}::text)`)
}
