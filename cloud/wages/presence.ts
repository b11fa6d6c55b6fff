/** If a worker joins or leaves the firm during a month, punches around that month help to tell which days are paid. */
import type { Period } from '#model/attendance.ts'
import { DAY, startOfChinaDay } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'
import { jobNumberOf } from '#model/numbers.ts'
import type { Earned } from '#model/pay.ts'
import { closedDays, hasLeft, hiredAt } from '#model/pay-days.ts'
import type { Doc } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { allColumns } from '#app/tables.ts'
import { punchesIn, spanOf } from './records.ts'

/**
 * The server reads the punches from 31 days before the period to 31 days after it. If a worker has left, it may look
 * further back.
 */
const AROUND = 31 * DAY
/**
 * How far back the server looks for punches at most. A person without punches in this time counts as one who never
 * punched before the period.
 */
const LONG_AGO = 12 * AROUND

export const REFUSED = '3'

const kinds = allColumns('T_holiday').find(({ id }) => id === 'type')!.items!

type Presence = Pick<Earned, 'seenBefore' | 'seenAfter' | 'off'>

/** A worker, his line of the attendance sheet, and what his punches say (`punched`). */
type Attending = Pick<Earned, 'attendance'> & { staff: Doc; punched?: Doc }

/**
 * Looks only at people who were hired after the period began, or who have left. The punches of all staff tell when the
 * firm was closed.
 */
export async function presenceOf(
  db: Database,
  gid: string,
  period: Period,
  punches: Map<string, number[]>,
  all: Attending[],
) {
  const { start, end } = period
  const comesOrGoes = ({ staff, attendance, punched }: Attending) =>
    hasLeft(staff) ? attendance || punched : startOfChinaDay(hiredAt(staff)) > start
  const people = all.filter(comesOrGoes).map(({ staff }) => staff)
  if (!people.length) return (): Presence => ({})
  const punchedSpan = spanOf(period)
  let days = joinDays(
    await seenIn(db, gid, { start: start - AROUND, end: punchedSpan.start }),
    daysOfAll(punches),
    await seenIn(db, gid, { start: punchedSpan.end, end: end + AROUND }),
  )
  const daysClosed = closedDays([...days.values()])
  const seenBefore = (staff: Doc) => days.get(jobNumberOf(staff))?.findLast((day) => day < start)
  const isAnyUnseen = (until: number) => people.some((one) => hasLeft(one) && hiredAt(one) < until && !seenBefore(one))
  for (let until = start - AROUND; until > start - LONG_AGO && isAnyUnseen(until); until -= AROUND)
    days = joinDays(await seenIn(db, gid, { start: until - AROUND, end: until }), days)

  const onLeave = await leaveOf(db, gid, new Set(people.map(({ _id }) => _id)), {
    start: start - LONG_AGO,
    end: end + AROUND,
  })
  return (staff: Doc): Presence => ({
    seenBefore: seenBefore(staff),
    seenAfter: days.get(jobNumberOf(staff))?.find((day) => day >= end),
    off: [...new Set([...daysClosed, ...(onLeave.get(staff._id)?.keys() ?? [])])],
  })
}

/** For each staff number: the days on which that person was seen, the earliest first. */
type Days = Map<string, number[]>

const seenIn = async (db: Database, gid: string, period: Period) => daysOfAll(await punchesIn(db, gid, period))

const daysOfAll = (punches: Map<string, number[]>): Days =>
  new Map([...punches].map(([number, times]) => [number, [...new Set(times.map(startOfChinaDay))]]))

function joinDays(...earliestFirst: Days[]): Days {
  const all: Days = new Map()
  for (const [number, days] of earliestFirst.flatMap((part) => [...part]))
    all.set(number, [...(all.get(number) ?? []), ...days])
  return all
}

/** For each person, by his id: the days of his leave with its kind. */
export async function leaveOf(db: Database, gid: string, people: Set<string>, { start, end }: Period) {
  const filter = { gid, supplier_fid: { $in: [...people] }, audit: { $ne: REFUSED } }
  const fields = ['supplier_fid', 'startDate', 'endDate', 'type']
  const leave = new Map<string, Map<number, string>>()
  for (const { supplier_fid, startDate, endDate, type } of await find(db, 'T_holiday', filter, { fields })) {
    const days = leave.get(supplier_fid) ?? new Map<number, string>()
    leave.set(supplier_fid, days)
    // leave from one noon to the next is one day
    const daysBefore = Math.max(Math.ceil((start - timeOf(startDate)) / DAY), 0)
    for (let time = timeOf(startDate) + daysBefore * DAY; time < Math.min(timeOf(endDate), end); time += DAY)
      days.set(startOfChinaDay(time), kinds.find(({ _id }) => _id === String(type))?.name ?? '请假')
  }
  return leave
}
