/** For how many days of a period somebody is paid: those on which he was on the staff, at work or not. */
import { toNumber } from './amount.ts'
import { daysOf, daysSeen } from './attendance.ts'
import { DAY, startOfChinaDay } from './clock.ts'
import { timeOf } from './dates.ts'
import type { Earned, Policy } from './pay.ts'
import type { Doc } from './request.ts'

/** Fixed and guaranteed pay are for so many days. */
export const MONTH = 30

/** Of whom is seen again within so much time nobody says that he was gone. */
const HOLIDAY = 10 * DAY

const LEFT = '3'
export const hasLeft = ({ state }: Doc) => String(state) === LEFT

/** When somebody was hired: as people have entered it, else when they entered him. */
export const hiredAt = ({ up_time, register_date }: Doc): number => timeOf(up_time) || toNumber(register_date)

/**
 * Whoever has been hired is there until somebody says that he has left. Before that day, and of who has left, only
 * attendance tells: he was there from one day on which he was seen to the next, unless it came too long after.
 */
export function daysEmployed(staff: Doc, earned: Earned, { days, most }: Policy): number {
  const { period, attendance, off } = earned
  const seen = seenIn(earned)
  // what people have typed, or put right, says how many days, and not which
  const counted = attendance ? Math.min(toNumber(attendance.bubbDays), MONTH) : 0
  if (hasLeft(staff) && !seen.length) return counted

  const around = sightings(earned)
  const hired = startOfChinaDay(hiredAt(staff))
  const isThere = (day: number) => {
    const { last, next } = around(day)
    if (day >= hired && !hasLeft(staff)) return true
    // nobody can have seen him go who had not been seen yet
    if (day >= hired && last < hired && next < Infinity) return true
    return last === day || isShort(last, hasLeft(staff) ? next : Math.min(next, hired), off)
  }
  const all = daysOf(period)
  const there = all.filter(isThere).length
  return there === all.length ? days(period) : Math.max(Math.min(there, most), counted)
}

/**
 * Whether only people can tell for how many days somebody who has left was there, and have not said so yet: he was not
 * seen for long and came once more, or was on leave and did not come any more.
 */
export function isInDoubt(staff: Doc, earned: Earned): boolean {
  const { period, attendance, off, leave = [] } = earned
  const seen = seenIn(earned)
  if (!hasLeft(staff) || !seen.length || toNumber(attendance && attendance.bubbDays) > seen.length) return false
  const around = sightings(earned)
  const hired = startOfChinaDay(hiredAt(staff))
  return daysOf(period).some((day) => {
    const { last, next } = around(day)
    if (next === Infinity) return last < day && leave.includes(day)
    return day >= hired && !isShort(Math.max(last, hired), next, off)
  })
}

const seenIn = ({ attendance, period }: Earned) => (attendance ? daysSeen(attendance, period) : [])

/** When somebody was seen last, on a day or before it, and when next. */
function sightings(earned: Earned) {
  const known = [earned.seenBefore ?? [], seenIn(earned), earned.seenAfter ?? []].flat().map(startOfChinaDay)
  return (day: number) => ({
    last: known.findLast((one) => one <= day) ?? -Infinity,
    next: known.find((one) => one > day) ?? Infinity,
  })
}

const isShort = (last: number, next: number, off: number[] = []) =>
  next - last - off.filter((day) => last < day && day < next).length * DAY <= HOLIDAY

/** No weekend is longer. */
const WEEKEND = 3

/**
 * When the whole firm was closed: hardly anybody was there for longer than a weekend, and more than one came back.
 * `people` are the days on which each of them was seen.
 */
export function closedDays(people: number[][]): number[] {
  const heads = new Map<number, number>()
  for (const day of people.flat()) heads.set(day, (heads.get(day) ?? 0) + 1)
  // somebody may keep the gate
  const few = Math.max(0, ...heads.values()) / 10
  const open = [...heads.keys()].filter((day) => heads.get(day)! > few).sort((a, b) => a - b)
  return open.flatMap((last, at) => {
    const between = daysOf({ start: last + DAY, end: open[at + 1] ?? 0 })
    const cameBack = (days: number[]) => days.some((day) => day <= last) && days.some((day) => day > last)
    return between.length > WEEKEND && people.filter(cameBack).length > 1 ? between : []
  })
}
