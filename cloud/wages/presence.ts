/** When people were seen before and after a month, and when nobody expected them: by that those who come and go are paid. */
import { daysOf, type Period } from '#model/attendance.ts'
import { DAY, startOfChinaDay } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import { jobNumberOf } from '#model/numbers.ts'
import type { Earned } from '#model/pay.ts'
import { closedDays, hasLeft, hiredAt } from '#model/pay-days.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { punchesIn, spanOf } from './facts.ts'

/** A month before, and a month after. */
const AROUND = 31 * DAY
/** Of whoever comes back after more time nobody knows any more that he was here before. */
const LONG_AGO = 12 * AROUND

/** A request that somebody else has turned down. */
export const REFUSED = '3'

type Presence = Pick<Earned, 'seenBefore' | 'seenAfter' | 'off' | 'leave'>

interface Attending {
  staff: Doc
  /** What a sheet, or his punches, have of him in the period. */
  sheet?: Doc
  found?: Doc | false
}

/** Of those of them for whom it matters; the others tell when the firm was closed. `punches` are those of the period. */
export async function presenceOf(
  db: Database,
  gid: string,
  period: Period,
  punches: Map<string, number[]>,
  all: Attending[],
) {
  const { start, end } = period
  const people = all.filter(comesOrGoes(period)).map(({ staff }) => staff)
  if (!people.length) return (): Presence => ({})
  const known = spanOf(period)
  let days = joined(
    await seenIn(db, gid, { start: start - AROUND, end: known.start }),
    daysOfAll(punches),
    await seenIn(db, gid, { start: known.end, end: end + AROUND }),
  )
  const closed = closedDays([...days.values()])
  const seenBefore = (staff: Doc) => days.get(jobNumberOf(staff))?.findLast((day) => day < start)
  const isOpen = (until: number) => people.some((one) => hasLeft(one) && hiredAt(one) < until && !seenBefore(one))
  for (let until = start - AROUND; until > start - LONG_AGO && isOpen(until); until -= AROUND)
    days = joined(await seenIn(db, gid, { start: until - AROUND, end: until }), days)

  const onLeave = await leaveOf(db, gid, people, { start: start - LONG_AGO, end: end + AROUND })
  return (staff: Doc): Presence => {
    const leave = onLeave.get(staff._id) ?? []
    return {
      seenBefore: seenBefore(staff),
      seenAfter: days.get(jobNumberOf(staff))?.find((day) => day >= end),
      off: [...new Set([...closed, ...leave])],
      leave,
    }
  }
}

/** Of the others it does not matter when they were there. */
const comesOrGoes =
  ({ start }: Period) =>
  ({ staff, sheet, found }: Attending) =>
    hasLeft(staff) ? sheet || found : startOfChinaDay(hiredAt(staff)) > start

/** The days on which people were seen, the first one first, by staff numbers. */
type Days = Map<string, number[]>

const seenIn = async (db: Database, gid: string, period: Period) => daysOfAll(await punchesIn(db, gid, period))

const daysOfAll = (punches: Map<string, number[]>): Days =>
  new Map([...punches].map(([number, times]) => [number, [...new Set(times.map(startOfChinaDay))]]))

/** The earlier ones come first. */
function joined(...parts: Days[]): Days {
  const all: Days = new Map()
  for (const [number, days] of parts.flatMap((part) => [...part]))
    all.set(number, [...(all.get(number) ?? []), ...days])
  return all
}

/** The days of their leave, by the ids of these people. */
export async function leaveOf(db: Database, gid: string, people: Doc[], { start, end }: Period, kinds: Filter = {}) {
  const filter = { ...kinds, gid, supplier_fid: { $in: people.map(({ _id }) => _id) }, audit: { $ne: REFUSED } }
  const requests = await find(db, 'T_holiday', filter, { fields: ['supplier_fid', 'startDate', 'endDate'] })
  const days = new Map<string, number[]>()
  for (const { supplier_fid, startDate, endDate } of requests) {
    const leave = { start: Math.max(timeOf(startDate), start), end: Math.min(timeOf(endDate), end) }
    days.set(supplier_fid, [...(days.get(supplier_fid) ?? []), ...daysOf(leave)])
  }
  return days
}
