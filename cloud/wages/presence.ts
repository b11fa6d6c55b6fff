/** When people were seen before and after a month, and when nobody expected them: by that those who come and go are paid. */
import { daysOf, type Period } from '#model/attendance.ts'
import { DAY, startOfChinaDay } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import { jobNumberOf } from '#model/numbers.ts'
import type { Earned } from '#model/pay.ts'
import { closedDays, hasLeft, hiredAt } from '#model/pay-days.ts'
import type { Doc } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { punchesIn } from './facts.ts'

/** A month before, and a month after. */
const AROUND = 31 * DAY
/** Of whoever comes back after more time nobody knows any more that he was here before. */
const LONG_AGO = 12 * AROUND

/** A request that somebody else has turned down. */
export const REFUSED = '3'

export type Presence = Pick<Earned, 'seenBefore' | 'seenAfter' | 'off'>

/** Of these people; the others of the firm tell when it was closed. */
export async function presenceOf(db: Database, gid: string, period: Period, those: { staff: Doc }[]) {
  const { start, end } = period
  const people = those.map(({ staff }) => staff)
  if (!people.length) return (): Presence => ({})
  const days = await seenIn(db, gid, { start: start - AROUND, end: end + AROUND })
  const closed = closedDays([...days.values()])
  const seenBefore = (staff: Doc) => days.get(jobNumberOf(staff))?.findLast((day) => day < start)
  const isOpen = (until: number) => people.some((one) => hasLeft(one) && hiredAt(one) < until && !seenBefore(one))
  for (let until = start - AROUND; until > start - LONG_AGO && isOpen(until); until -= AROUND)
    for (const [number, earlier] of await seenIn(db, gid, { start: until - AROUND, end: until }))
      days.set(number, [...earlier, ...(days.get(number) ?? [])])

  const leave = await leaveOf(db, gid, people, { start: start - LONG_AGO, end: end + AROUND })
  return (staff: Doc): Presence => ({
    seenBefore: seenBefore(staff),
    seenAfter: days.get(jobNumberOf(staff))?.find((day) => day >= end),
    off: [...new Set([...closed, ...(leave.get(staff._id) ?? [])])],
  })
}

/** The days on which somebody was seen, the first one first, by staff numbers. */
async function seenIn(db: Database, gid: string, period: Period): Promise<Map<string, number[]>> {
  const punches = await punchesIn(db, gid, period)
  return new Map([...punches].map(([number, times]) => [number, [...new Set(times.map(startOfChinaDay))]]))
}

/** The days of their leave, by the ids of these people. */
export async function leaveOf(db: Database, gid: string, people: Doc[], { start, end }: Period) {
  const filter = { gid, supplier_fid: { $in: people.map(({ _id }) => _id) }, audit: { $ne: REFUSED } }
  const requests = await find(db, 'T_holiday', filter, { fields: ['supplier_fid', 'startDate', 'endDate'] })
  const days = new Map<string, number[]>()
  for (const { supplier_fid, startDate, endDate } of requests) {
    const leave = { start: Math.max(timeOf(startDate), start), end: Math.min(timeOf(endDate), end) }
    days.set(supplier_fid, [...(days.get(supplier_fid) ?? []), ...daysOf(leave)])
  }
  return days
}
