/** Limits the length of answers, since all requests share the server's memory. */
import type { Doc } from '#model/request.ts'
import { valueWithinTimeLimit } from './time-limit.ts'
import { sql } from './sql.ts'
import { Refusal, type Database, type Sql } from './types.ts'

/** A phone could not load a longer answer while its user waits. */
const MOST_CHARACTERS = 16_000_000
const MOST_BEFORE_PROJECTION = 16 * MOST_CHARACTERS

export const tooMuch = () => new Refusal('数据过多，请缩小查询范围', 413)

/** Returns the records that a query finds. The database measures them first, and sends none if they are too long. */
export async function docsOf(db: Database, statement: Sql): Promise<Doc[]> {
  const measured = sql`
    select case when sum(${valueWithinTimeLimit(sql`octet_length(doc::text)`)}) over () <= ${MOST_CHARACTERS}::int then doc end as doc from (${statement}) as found`
  const found = await db.query<{ doc: Doc | null }>(measured).catch((error) => {
    // the records of one group are together longer than a value in PostgreSQL can be
    throw error.code === '54000' ? tooMuch() : error
  })
  return found.map(({ doc }) => {
    if (!doc) throw tooMuch()
    return doc
  })
}

/** Refuses records that are too long for an answer. `copies` is how often the next projection can repeat each value. */
export function refuseHuge(docs: Doc[], copies?: number, knownLengths: Lengths = new Map()) {
  const length = lengthOf(docs, knownLengths)
  if (copies ? length * copies > MOST_BEFORE_PROJECTION : length > MOST_CHARACTERS) throw tooMuch()
}

/** The length of each part of the records. Joined records can share a part: it is measured only once. */
export type Lengths = Map<unknown, number>

function lengthOf(value: unknown, knownLengths: Lengths): number {
  if (typeof value === 'string') return value.length
  if (typeof value !== 'object' || value === null) return 4
  const knownLength = knownLengths.get(value)
  if (knownLength !== undefined) return knownLength
  let length = 2
  if (Array.isArray(value)) for (const one of value) length += 1 + lengthOf(one, knownLengths)
  else for (const [key, one] of Object.entries(value)) length += key.length + lengthOf(one, knownLengths)
  knownLengths.set(value, length)
  return length
}
