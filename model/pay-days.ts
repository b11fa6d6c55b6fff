/** Finds the days of a period for which a worker is paid: those on which he was on the staff, at work or not. */
import { toNumber } from './amount.ts'
import { daysOf, daysSeen } from './attendance.ts'
import { DAY, startOfChinaDay } from './clock.ts'
import { timeOf } from './dates.ts'
import type { Earned, PayRule } from './pay.ts'
import type { Doc } from './request.ts'

/** The fixed and the guaranteed pay of a month are for 30 days, however many the month has. */
export const MONTH = 30

/** A worker who punches again within this time had not left the firm in between. */
const LONGEST_ABSENCE = 10 * DAY

const LEFT = '3'
export const hasLeft = ({ state }: Doc) => String(state) === LEFT

/** Users type the day of hiring into `up_time`. If it is empty, the day on which the record was made is used. */
export const hiredAt = ({ up_time, register_date }: Doc): number => timeOf(up_time) || toNumber(register_date)

export function paidDays(staff: Doc, earned: Earned, { days, mostDays }: PayRule): number {
  const { period, attendance } = earned
  // a user may have typed more days into the attendance sheet than there are punches: then the typed days are paid
  const daysOnSheet = attendance ? Math.min(toNumber(attendance.bubbDays), MONTH) : 0
  const daysOnStaff = daysThere(staff, earned).length
  return daysOnStaff === daysOf(period).length ? days(period) : Math.max(Math.min(daysOnStaff, mostDays), daysOnSheet)
}

/**
 * A worker who has not left counts as employed from the day on which he was hired. The days before that day, and all
 * days of a worker who has left, are judged by punches, since no record says when he left. A worker counts as employed
 * between two punches, unless they are too far apart.
 */
export function daysThere(staff: Doc, earned: Earned): number[] {
  const punchedDays = seenIn(earned)
  if (hasLeft(staff) && !punchedDays.length) return []
  const { seenBefore = [], seenAfter = [], off = [], period } = earned
  const knownDays = [seenBefore, punchedDays, seenAfter].flat().map(startOfChinaDay)
  const hired = startOfChinaDay(hiredAt(staff))
  return daysOf(period).filter((day) => {
    const last = knownDays.findLast((one) => one <= day) ?? -Infinity
    const next = knownDays.find((one) => one > day) ?? Infinity
    if (day >= hired && !hasLeft(staff)) return true
    // he has left by now, but was there from his hiring to his first punch, however long that took
    if (day >= hired && last < hired && next < Infinity) return true
    return last === day || isShort(last, hasLeft(staff) ? next : Math.min(next, hired), off)
  })
}

const seenIn = ({ attendance, period }: Earned) => (attendance ? daysSeen(attendance, period) : [])

const isShort = (last: number, next: number, off: number[]) =>
  next - last - off.filter((day) => last < day && day < next).length * DAY <= LONGEST_ABSENCE

const LONGEST_WEEKEND = 3

/** Example: if 50 workers came on the fullest day and `part` is 1/10, returns all days on which more than 5 came. */
export function openDays(people: number[][], part: number): number[] {
  const heads = new Map<number, number>()
  for (const day of people.flat()) heads.set(day, (heads.get(day) ?? 0) + 1)
  const few = Math.max(0, ...heads.values()) * part
  return [...heads.keys()].filter((day) => heads.get(day)! > few).sort((a, b) => a - b)
}

/**
 * Returns the days on which the firm was closed: gaps of more than three days in which hardly any worker came. A gap
 * counts only if at least two workers came both before and after it.
 */
export function closedDays(people: number[][]): number[] {
  // a guard may come on holidays, too
  const open = openDays(people, 1 / 10)
  return open.flatMap((last, at) => {
    const between = daysOf({ start: last + DAY, end: open[at + 1] ?? 0 })
    const cameBack = (days: number[]) => days.some((day) => day <= last) && days.some((day) => day > last)
    return between.length > LONGEST_WEEKEND && people.filter(cameBack).length > 1 ? between : []
  })
}
