/** What a search form starts with, and the filter that its fields make. */
import { chinaParts, chinaTime, DAY, now, startOfChinaDay } from '#model/clock.ts'
import type { Filter } from '#model/request.ts'
import type { CardSlot, Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'

export interface Wanted extends CardSlot {
  /** The wanted value; of a range the lower bound. */
  val?: any
  val1?: any
}

/** The same day three months ago, or that month's last, to the end of today. */
function lastMonths(): [number, number] {
  const { year, month, day } = chinaParts(now())
  const daysThen = new Date(Date.UTC(year, month - 3, 0)).getUTCDate()
  return [chinaTime(year, month - 3, Math.min(day, daysThen)), startOfChinaDay(now()) + DAY - 1000]
}

const starts: Record<string, () => [number, number]> = { number: () => [1, 1_000_000], calendar: lastMonths }

/** One entry for each column that the card shows. */
export function wantedAtFirst(slots: CardSlot[], columns: Column[]): Wanted[] {
  const seen = new Set<string>()
  return slots.flatMap((slot) => {
    const ind = columns.findIndex((column) => column.id === slot.colname)
    if (ind < 0 || seen.has(slot.colname)) return []
    seen.add(slot.colname)
    const [val, val1] = starts[columns[ind]!.type]?.() ?? ['', '']
    return [{ ...slot, ind, val, val1 }]
  })
}

export const filterOf = (wanted: Wanted[], columns: Column[]): Filter =>
  Object.fromEntries(
    wanted
      .map(({ colname, ind, val, val1 }) => [colname, fieldOf(columns[ind!]!.type).condition(val, val1)])
      .filter(([, condition]) => condition !== undefined),
  )
