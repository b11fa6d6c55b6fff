/**
 * While the embedded database answers a query, all users wait, and nothing can interrupt the query. Therefore queries
 * look at the clock themselves, by `in_time()`, and give up when they take too long. A PostgreSQL server serves other
 * users meanwhile: there `in_time()` is always true.
 */
import { literal, sql } from './sql.ts'
import { Refusal, type Database, type Sql } from './types.ts'

/** Milliseconds to search by conditions. After that `piecemeal.ts` tries them on a few records at a time. */
const TO_SEARCH = sql`400`
/** Milliseconds to compute values from the records that were found. All queries of a request together have no more. */
const LONGEST = 700
const TO_COMPUTE = literal(String(LONGEST))

export const conditionWithinTimeLimit = (condition: Sql) => sql`case when in_time(${TO_SEARCH}) then ${condition} end`
export const valueWithinTimeLimit = (value: Sql) => sql`case when in_time(${TO_COMPUTE}) then ${value} end`

/** Tests share a machine: there every query may take longer, by this factor. */
const patience = () => Number(process.env.QUERY_PATIENCE ?? 1)

/** The body of `in_time()`. When time is up it divides by zero: only an error ends a query in the embedded database. */
export const inTimeBody = (isServer: boolean) =>
  isServer
    ? 'select true'
    : `select 1 / (clock_timestamp() < statement_timestamp() + ms * interval '${patience()} ms')::int = 1`

const MANY_STATEMENTS = 100

/** Stops work that takes too long because of its many queries, but only in the embedded database. */
export function withTimeLimit(tx: Database): Database {
  const begin = performance.now()
  let count = 0
  const limited = (one: Database): Database => ({
    ...one,
    query(statement) {
      if (++count > MANY_STATEMENTS && performance.now() - begin > LONGEST * patience()) throw new TooSlow()
      return one.query(statement)
    },
    transaction: (work) => one.transaction((inner) => work(limited(inner))),
  })
  return tx.concurrency > 1 ? tx : limited(tx)
}

export class TooSlow extends Refusal {
  constructor() {
    super('查询过慢，请缩小查询范围', 413)
  }
}

export const refuseSlow = (error: { code?: string }): never => {
  throw error.code === '22012' ? new TooSlow() : error
}
