/**
 * The embedded database answers one query after the other, on the thread that serves all users, and can't be
 * interrupted. So slow queries look at the clock themselves, by `in_time()`, and give up in time. A PostgreSQL
 * server answers many queries at once: there the function is always true, and takes no time.
 */
import { literal, sql } from './sql.ts'
import { Refusal, type Database, type Sql } from './types.ts'

/** Milliseconds for the conditions of a search. After that `piecemeal` tries them on a few records at a time. */
const CONDITIONS = sql`400`
/** Milliseconds for what a query makes of the records that it finds, and for a transaction with many statements. */
const LONG = 700
const VALUES = literal(String(LONG))

export const conditionInTime = (condition: Sql) => sql`case when in_time(${CONDITIONS}) then ${condition} end`
export const valueInTime = (value: Sql) => sql`case when in_time(${VALUES}) then ${value} end`

/** How many times as long everything may take in tests, many of which share a machine. */
const patience = () => Number(process.env.QUERY_PATIENCE ?? 1)

/** The body of `in_time()`. Only an error, such as a division by zero, ends a query in the embedded database. */
export const inTimeBody = (isServer: boolean) =>
  isServer
    ? 'select true'
    : `select 1 / (clock_timestamp() < statement_timestamp() + ms * interval '${patience()} ms')::int = 1`

/** Statements; a transaction with fewer is always completed. */
const MANY = 100

/** Ends a transaction with many statements (a look-up for each of thousands of records) when it takes too long. */
export function withTimeLimit(tx: Database): Database {
  const begin = performance.now()
  let count = 0
  const hurry = (one: Database): Database => ({
    ...one,
    query(statement) {
      if (++count > MANY && performance.now() - begin > LONG * patience()) throw new TooSlow()
      return one.query(statement)
    },
    transaction: (work) => one.transaction((inner) => work(hurry(inner))),
  })
  // a PostgreSQL server answers other users meanwhile
  return tx.concurrency > 1 ? tx : hurry(tx)
}

export class TooSlow extends Refusal {
  constructor() {
    super('查询过慢，请缩小查询范围', 413)
  }
}

export const refuseSlow = (error: { code?: string }): never => {
  throw error.code === '22012' ? new TooSlow() : error
}
