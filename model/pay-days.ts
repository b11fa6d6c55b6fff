/** On which days of a period somebody was on the staff, at work or not: for these he is paid. */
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

/** For how many days of the period somebody is paid, at work or not. */
export function daysEmployed(staff: Doc, earned: Earned, { days, most }: Policy): number {
  const { period, attendance } = earned
  // what people have typed, or put right, says how many days, and not which
  const counted = attendance ? Math.min(toNumber(attendance.bubbDays), MONTH) : 0
  const there = daysThere(staff, earned).length
  return there === daysOf(period).length ? days(period) : Math.max(Math.min(there, most), counted)
}

/**
 * Whoever has been hired is there until somebody says that he has left. Before that day, and of who has left, only
 * attendance tells: he was there from one day on which he was seen to the next, unless it came too long after.
 */
export function daysThere(staff: Doc, earned: Earned): number[] {
  const seen = seenIn(earned)
  if (hasLeft(staff) && !seen.length) return []
  const { seenBefore = [], seenAfter = [], off = [], period } = earned
  const known = [seenBefore, seen, seenAfter].flat().map(startOfChinaDay)
  const hired = startOfChinaDay(hiredAt(staff))
  return daysOf(period).filter((day) => {
    const last = known.findLast((one) => one <= day) ?? -Infinity
    const next = known.find((one) => one > day) ?? Infinity
    if (day >= hired && !hasLeft(staff)) return true
    // nobody can have seen him go who had not been seen yet
    if (day >= hired && last < hired && next < Infinity) return true
    return last === day || isShort(last, hasLeft(staff) ? next : Math.min(next, hired), off)
  })
}

const seenIn = ({ attendance, period }: Earned) => (attendance ? daysSeen(attendance, period) : [])

const isShort = (last: number, next: number, off: number[]) =>
  next - last - off.filter((day) => last < day && day < next).length * DAY <= HOLIDAY

/** No weekend is longer. */
const WEEKEND = 3

/** The days on which more than this part of a firm was there. `people` are the days on which each of them was seen. */
export function openDays(people: number[][], part: number): number[] {
  const heads = new Map<number, number>()
  for (const day of people.flat()) heads.set(day, (heads.get(day) ?? 0) + 1)
  const few = Math.max(0, ...heads.values()) * part
  return [...heads.keys()].filter((day) => heads.get(day)! > few).sort((a, b) => a - b)
}

/** When the whole firm was closed: hardly anybody was there for longer than a weekend, and more than one came back. */
export function closedDays(people: number[][]): number[] {
  // somebody may keep the gate
  const open = openDays(people, 1 / 10)
  return open.flatMap((last, at) => {
    const between = daysOf({ start: last + DAY, end: open[at + 1] ?? 0 })
    const cameBack = (days: number[]) => days.some((day) => day <= last) && days.some((day) => day > last)
    return between.length > WEEKEND && people.filter(cameBack).length > 1 ? between : []
  })
}
