/** For tables whose records also describe people and companies: whole to themselves, a card to everybody else. */
import type { Doc, Filter } from '#model/request.ts'
import { Refusal } from '#cloud/store/index.ts'
import type { Caller } from '#cloud/caller/caller.ts'

/** Whether a filter can only find records that `isOwn` names, whatever else it says. */
export const findsOnlyOwn = (match: Filter, isOwn: (field: string, value: unknown) => boolean): boolean =>
  Object.entries(match).some(([field, value]) =>
    field === '$or'
      ? Array.isArray(value) && value.length > 0 && value.every((one) => findsOnlyOwn(one ?? {}, isOwn))
      : isOwn(field, value),
  )

/** The texts to which a condition limits a field; none when it is something else than a value or a list of them. */
export function valuesOf(condition: unknown): unknown[] | undefined {
  if (typeof condition === 'string') return [condition]
  const among = (condition as Doc | null)?.$in
  return Array.isArray(among) ? among : undefined
}

/** Others load these records without having asked for them: nobody may make his own a burden, also not bit by bit. */
export const short = {
  longest: 300_000,
  check(_me: Caller, { record }: { record: Doc }) {
    if (record.$push || JSON.stringify(record).length > 50_000) throw new Refusal('内容过长', 413)
  },
}
