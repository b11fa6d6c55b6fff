/** The fields of the advanced search, and the filter that the list gets from what the user has entered in them. */
import type { Filter } from '#model/request.ts'
import type { CardSlot, Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'

export interface SearchField extends CardSlot {
  /** The value for which the user searches, or the lower bound of a range, whose upper bound is `val1`. */
  val?: any
  val1?: any
}

export function emptyFields(slots: CardSlot[], columns: Column[]): SearchField[] {
  const seen = new Set<string>()
  return slots.flatMap((slot) => {
    const ind = columns.findIndex((column) => column.id === slot.colname)
    if (ind < 0 || seen.has(slot.colname)) return []
    seen.add(slot.colname)
    return [{ ...slot, ind, val: '', val1: '' }]
  })
}

export const filterOf = (fields: SearchField[], columns: Column[]): Filter =>
  Object.fromEntries(
    fields
      .map(({ colname, ind, val, val1 }) => [colname, fieldOf(columns[ind!]!.type).condition(val, val1)])
      .filter(([, condition]) => condition !== undefined),
  )
