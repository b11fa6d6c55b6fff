/** On which days of a period a worker was on the staff, at work or not: for these he is paid. */
import { toNumber } from './amount.ts'
import { daysOf, daysSeen } from './attendance.ts'
import { DAY, startOfChinaDay } from './clock.ts'
import { timeOf } from './dates.ts'
import type { Earned, Policy } from './pay.ts'
import type { Doc } from './request.ts'

/** The fixed and the guaranteed pay of a month are for so many days, however many the month has. */
export const MONTH = 30

/** A worker who punches again within this time had not left the firm meanwhile. */
const HOLIDAY = 10 * DAY

const LEFT = '3'
export const hasLeft = ({ state }: Doc) => String(state) === LEFT

/** When a worker was hired: as a user has typed it, else when his record was made. */
export const hiredAt = ({ up_time, register_date }: Doc): number => timeOf(up_time) || toNumber(register_date)

/** For how many days of the period a worker is paid, at work or not. */
export function daysEmployed(staff: Doc, earned: Earned, { days, most }: Policy): number {
  const { period, attendance } = earned
  // a typed number says for how many days, and not for which
  const counted = attendance ? Math.min(toNumber(attendance.bubbDays), MONTH) : 0
  const there = daysThere(staff, earned).length
  return there === daysOf(period).length ? days(period) : Math.max(Math.min(there, most), counted)
}

/**
 * A worker counts as there from the day on which he was hired until his record says that he has left. Before that day,
 * and once he has left, only his punches tell: he was there from one day with a punch to the next, unless that came too
 * long after.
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
    // before his first punch no gap between two can mean that he had gone
    if (day >= hired && last < hired && next < Infinity) return true
    return last === day || isShort(last, hasLeft(staff) ? next : Math.min(next, hired), off)
  })
}

const seenIn = ({ attendance, period }: Earned) => (attendance ? daysSeen(attendance, period) : [])

const isShort = (last: number, next: number, off: number[]) =>
  next - last - off.filter((day) => last < day && day < next).length * DAY <= HOLIDAY

/** Days. A firm that is closed for longer is on holiday. */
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
  // a guard may have been there
  const open = openDays(people, 1 / 10)
  return open.flatMap((last, at) => {
    const between = daysOf({ start: last + DAY, end: open[at + 1] ?? 0 })
    const cameBack = (days: number[]) => days.some((day) => day <= last) && days.some((day) => day > last)
    return between.length > WEEKEND && people.filter(cameBack).length > 1 ? between : []
  })
}
