/** Tells if a user asks only for his own records, and limits the length of records that others load in lists. */
import type { Doc, Filter } from '#model/request.ts'
import { Refusal } from '#cloud/store/index.ts'
import type { Caller } from '#cloud/caller/caller.ts'

/** Whether a filter can find only the caller's own records. `isOwn` tells whether a single condition does. */
export const findsOnlyOwn = (match: Filter, isOwn: (field: string, value: unknown) => boolean): boolean =>
  Object.entries(match).some(([field, value]) =>
    field === '$or'
      ? Array.isArray(value) && value.length > 0 && value.every((one) => findsOnlyOwn(one ?? {}, isOwn))
      : isOwn(field, value),
  )

/** The texts to which a condition limits a field; undefined when it is neither a text nor a list. */
export function valuesOf(condition: unknown): unknown[] | undefined {
  if (typeof condition === 'string') return [condition]
  const among = (condition as Doc | null)?.$in
  return Array.isArray(among) ? among : undefined
}

const CHARACTERS_IN_A_WRITE = 50_000

/** Other users load these records in their lists: a long one would slow down their phones. */
export const limitedRecordSize = {
  longest: 300_000,
  check(_me: Caller, { record }: { record: Doc }) {
    if (record.$push || JSON.stringify(record).length > CHARACTERS_IN_A_WRITE) throw new Refusal('内容过长', 413)
  },
}
