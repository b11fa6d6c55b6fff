/**
 * Finds people whose pay perhaps includes days on which they were not there. The user who makes the pay run reads their
 * figures, and decides.
 */
import { round, sum, toNumber } from '#model/amount.ts'
import { daysOf, daysSeen, type Period } from '#model/attendance.ts'
import { chinaParts, DAY, startOfChinaDay } from '#model/clock.ts'
import { paidDays, daysThere, hasLeft, hiredAt, MONTH, openDays } from '#model/pay-days.ts'
import { payRun } from '#model/pay.ts'
import { mapWithPauses, type Database } from '#cloud/store/index.ts'
import type { Settled } from './notes.ts'
import { leaveOf } from './presence.ts'

/**
 * Finds three kinds of people: those who were away for more days than their colleagues usually have off, those who had
 * leave for which some firms pay nothing, and those whose day of hiring is uncertain.
 */
export async function daysInDoubt(db: Database, gid: string, period: Period, settled: Settled[]) {
  // the firm counts as closed on days when only a few came
  const firmDays = openDays(settled.map(seenOn), 1 / 3)
  const leave = await leaveOf(db, gid, new Set(settled.map(({ staff }) => staff._id)), period)
  const figures = (one: Settled) => ({ one, ...figuresOf(one, firmDays, leave.get(one.staff._id)) })
  const people = await mapWithPauses(settled.filter(isPaidByDays), figures)
  const jobOf = ({ one }: { one: Settled }): string => one.staff.position_fid?._id
  const usualRests = new Map<string, number>()
  for (const job of new Set(people.map(jobOf))) {
    const colleagues = people.filter((other) => jobOf(other) === job)
    usualRests.set(job, usualRest(colleagues.length > 2 ? colleagues : people))
  }
  const isLong = (each: (typeof people)[0]) =>
    each.missed > Math.ceil(round(usualRests.get(jobOf(each))! * each.open, 6))
  return people.filter((each) => each.isDoubtful || isLong(each)).sort((a, b) => b.missed - a.missed)
}

/**
 * Returns the share of the firm's workdays that people usually have off. Among 9 people, the third smallest share
 * counts as usual. It is raised by a quarter, since a month may have 5 Sundays instead of 4.
 */
function usualRest(people: { open: number; missed: number }[]) {
  const shares = people.flatMap(({ open, missed }) => (open ? missed / open : [])).sort((a, b) => a - b)
  return 1.25 * Math.max(shares[Math.floor((shares.length - 1) / 3)] ?? 0, 0)
}

/** True if a worker has a fixed salary, or if his piece work and sales bring less than his guaranteed pay. */
const isPaidByDays = ({ staff: { wage_fid }, line }: Settled) =>
  line && (toNumber(wage_fid?.salary) > 0 || sum(line.count, line.sales) < toNumber(wage_fid?.minSalary))

const seenOn = ({ earned: { attendance, period }, punched }: Settled) => daysSeen(punched || attendance || {}, period)

const PAID_LEAVE = ['放假', '周末', '公出', '通宵']
const ON_LONG_LEAVE = '2'

/** Counts the firm's workdays, and the days on which a worker came, was away or was on leave. */
function figuresOf(one: Settled, firmDays: number[], leaveByDay = new Map<number, string>()) {
  const { staff, earned } = one
  const punchedDays = seenOn(one)
  // a colleague may have typed more days into the attendance sheet than there are punches
  const daysPresent = Math.max(punchedDays.length, toNumber(earned.attendance && earned.attendance.bubbDays))
  const daysOnStaff = daysThere(staff, earned)
  // No record says when a person left the firm. He counts as employed until the last day on which he was there or on
  // leave.
  const knownDays = hasLeft(staff) ? [...daysOnStaff, ...leaveByDay.keys()] : []
  const employedDays = knownDays.length
    ? daysOf({ start: Math.min(...knownDays), end: Math.max(...knownDays) + 1 })
    : daysOnStaff
  const dueDays = employedDays.filter((day) => firmDays.includes(day))
  const daysAway = (firmDays.length ? dueDays : employedDays).filter((day) => !punchedDays.includes(day))
  const onLongLeave = String(staff.state) === ON_LONG_LEAVE && !daysPresent ? '长假' : []
  const leave = daysAway.flatMap((day) => leaveByDay.get(day) ?? onLongLeave)
  const missed = daysPresent ? daysAway.filter((day) => !leaveByDay.has(day) && !isDayOff(day, punchedDays)) : dueDays

  // If the hiring date is the day on which the staff record was made, the person may have worked there long before. He
  // counts as new only if colleagues were there earlier in the month than he was.
  const [hired, entered] = [hiredAt(staff), toNumber(staff.register_date)].map(startOfChinaDay) as [number, number]
  const firstDay = daysOnStaff[0] ?? hired
  const isReallyNew = hired !== entered || ((daysPresent || earned.seenAfter) && firmDays[0]! < firstDay)
  const isHiringDoubtful = !hasLeft(staff) && firstDay > earned.period.start && !isReallyNew
  const days = paidDays(staff, earned, payRun)
  const says = [
    isHiringDoubtful && `${chinaParts(hired).month}月${chinaParts(hired).day}日入职`,
    dueDays.length && `开工${dueDays.length}天，出勤${daysPresent}天`,
    ...[...new Set(leave)].map((kind) => `${kind}${leave.filter((other) => other === kind).length}天`),
    days === MONTH ? '按整月计薪' : `按${days}天计薪`,
  ]
  return {
    open: dueDays.length,
    missed: Math.min(missed.length, dueDays.length - daysPresent),
    isDoubtful: isHiringDoubtful || leave.some((kind) => !PAID_LEAVE.includes(kind)),
    says: says.filter(Boolean).join('，'),
  }
}

/** The worker usually has this weekday off: he never came on it, but came within a week of this day. */
const isDayOff = (day: number, seen: number[]) =>
  seen.some((one) => Math.abs(one - day) < 7 * DAY) &&
  !seen.some((one) => chinaParts(one).weekday === chinaParts(day).weekday)
