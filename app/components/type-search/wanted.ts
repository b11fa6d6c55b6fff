/** The fields of a search form, and the filter that they make. */
import type { Filter } from '#model/request.ts'
import type { CardSlot, Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'

export interface Wanted extends CardSlot {
  /** What the user looks for: a value, or the lower bound of a range, whose upper bound is `val1`. */
  val?: any
  val1?: any
}

export function wantedAtFirst(slots: CardSlot[], columns: Column[]): Wanted[] {
  const seen = new Set<string>()
  return slots.flatMap((slot) => {
    const ind = columns.findIndex((column) => column.id === slot.colname)
    if (ind < 0 || seen.has(slot.colname)) return []
    seen.add(slot.colname)
    return [{ ...slot, ind, val: '', val1: '' }]
  })
}

export const filterOf = (wanted: Wanted[], columns: Column[]): Filter =>
  Object.fromEntries(
    wanted
      .map(({ colname, ind, val, val1 }) => [colname, fieldOf(columns[ind!]!.type).condition(val, val1)])
      .filter(([, condition]) => condition !== undefined),
  )
