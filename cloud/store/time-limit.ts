/**
 * The embedded database answers one question after the other, on the thread that serves everybody, and nobody can
 * interrupt it. So what may take long looks at the clock as it goes and gives up in time. A server needs none of this:
 * there `in_time()` is always true, and the planner leaves it out.
 */
import { literal, sql } from './sql.ts'
import { Refusal, type Database, type Sql } from './types.ts'

/** Milliseconds for which a question may hold up the others by its conditions, which can be worked out piecemeal … */
const CONDITIONS = sql`400`
/** … and by what it makes of the records. */
const LONG = 700
const VALUES = literal(String(LONG))

export const conditionInTime = (condition: Sql) => sql`case when in_time(${CONDITIONS}) then ${condition} end`
export const valueInTime = (value: Sql) => sql`case when in_time(${VALUES}) then ${value} end`

/** How many times as long everything may take: where many tests share a machine, time says nothing of a question. */
const patience = () => Number(process.env.QUERY_PATIENCE ?? 1)

/** What `in_time()` does. On the embedded database a division by zero is the one way to stop from inside. */
export const inTimeBody = (isServer: boolean) =>
  isServer
    ? 'select true'
    : `select 1 / (clock_timestamp() < statement_timestamp() + ms * interval '${patience()} ms')::int = 1`

/** Any list that is stored as a whole takes fewer statements. */
const MANY = 100

/** A transaction that may look something up for each of thousands of records: when others have waited enough, it ends. */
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
  // a server has room for the others meanwhile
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
