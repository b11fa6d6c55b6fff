/** How long an answer may be: all requests share the server's memory. */
import type { Doc } from '#model/request.ts'
import { valueInTime } from './time-limit.ts'
import { sql } from './sql.ts'
import { Refusal, type Database, type Sql } from './types.ts'

/** Characters of an answer: a phone could not load more while its user waits. */
const MOST_CHARACTERS = 16_000_000
/** Joined records may be longer, until a projection has chosen some of their fields. */
const MOST_BETWEEN = 16 * MOST_CHARACTERS

export const tooMuch = () => new Refusal('数据过多，请缩小查询范围', 413)

/** The records that a statement finds. The database measures them before it sends them. */
export async function docsOf(db: Database, statement: Sql): Promise<Doc[]> {
  const measured = sql`
    select case when sum(${valueInTime(sql`octet_length(doc::text)`)}) over () <= ${MOST_CHARACTERS}::int then doc end as doc from (${statement}) as found`
  const found = await db.query<{ doc: Doc | null }>(measured).catch((error) => {
    // this code means that one group is longer than any value in PostgreSQL can be
    throw error.code === '54000' ? tooMuch() : error
  })
  return found.map(({ doc }) => {
    if (!doc) throw tooMuch()
    return doc
  })
}

/** Refuses records that are too long for an answer, or, with `times`, for a projection that reads them so often. */
export function refuseHuge(docs: Doc[], times?: number, known: Lengths = new Map()) {
  const length = lengthOf(docs, known)
  if (times ? length * times > MOST_BETWEEN : length > MOST_CHARACTERS) throw tooMuch()
}

/** Joined records can share a part in memory, which the answer repeats for each of them. It is measured once. */
export type Lengths = Map<unknown, number>

function lengthOf(value: unknown, known: Lengths): number {
  if (typeof value === 'string') return value.length
  if (typeof value !== 'object' || value === null) return 4
  const before = known.get(value)
  if (before !== undefined) return before
  let length = 2
  if (Array.isArray(value)) for (const one of value) length += 1 + lengthOf(one, known)
  else for (const [key, one] of Object.entries(value)) length += key.length + lengthOf(one, known)
  known.set(value, length)
  return length
}
