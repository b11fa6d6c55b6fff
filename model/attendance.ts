/** The server makes a worker's line of an attendance sheet from his punches and his shifts. */
import { sum, toNumber } from './amount.ts'
import { chinaParts, chinaTime, DAY, startOfChinaDay } from './clock.ts'
import type { Doc } from './request.ts'
import { DAY_SECONDS, isIn, punchesByDay, windowsOf, type Windows } from './shifts.ts'

export interface Period {
  start: number
  end: number
}

export function monthOf(time: number): Period {
  const { year, month } = chinaParts(time)
  return { start: chinaTime(year, month), end: chinaTime(year, month + 1) }
}

/** The beginnings of all days that a period touches. */
export function daysOf({ start, end }: Period): number[] {
  const first = startOfChinaDay(start)
  return Array.from({ length: Math.max(Math.ceil((end - first) / DAY), 0) }, (_, at) => first + at * DAY)
}

/** How a worker has kept one shift on one day. From `lackDuty` to `goodDays` the fields are 1 or 0. */
export interface Entry {
  day: number
  start: string
  end: string
  lateMinute: number
  earlyMinute: number
  /** Always 0. Shifts missed on business are not recorded by day: a user types the month's total into the sheet. */
  vacation: number
  /** `lackDuty` is 1 if the shift has no punch, `bubbDays` if it has any, `validDays` if he punched in and out. */
  lackDuty: number
  bubbDays: number
  validDays: number
  /** 1 if he punched in and out, and neither came late nor left early. */
  goodDays: number
  name: string
}

/** A worker without a punch in the period gets no line. A day without a punch gets no entries, and is no absence. */
export function attendanceLine(staff: Doc, punches: number[], shifts: Doc[], period: Period): Doc | undefined {
  const windows = shifts.map(windowsOf)
  // Punches on the days before and after the period can belong to its night shifts.
  // A punch in the very moment in which the period begins does not count.
  const days = [
    ...punchesByDay(
      punches.filter((time) => time !== period.start),
      windows,
    ),
  ]
    .filter(([midnight]) => midnight >= startOfChinaDay(period.start) && midnight < period.end)
    .map(([midnight, times]): [number, number[]] => [chinaParts(midnight).day, times])
  if (!days.length) return undefined
  const judged = windows.length ? days.map(([day, times]) => windows.map((shift) => judge(day, times, shift))) : []
  const total = (field: 'lateMinute' | 'earlyMinute' | 'lackDuty' | 'vacation') =>
    sum(...judged.flat().map((entry) => entry[field]))
  const daysWhere = (fits: (entries: Entry[]) => boolean) => judged.filter(fits).length || ''
  return {
    productId: staff,
    name: staff.name,
    lateMinute: total('lateMinute'),
    earlyMinute: total('earlyMinute'),
    lackDuty: total('lackDuty'),
    vacation: total('vacation'),
    bubbDays: daysWhere((entries) => entries.some(({ bubbDays }) => bubbDays)),
    validDays: daysWhere((entries) => entries.some(({ validDays }) => validDays)),
    goodDays: daysWhere((entries) => entries.every(({ goodDays }) => goodDays)),
    attData: Object.fromEntries(judged.map((entries) => [`d${entries[0]!.day}`, entries])),
  }
}

/** The days on which a worker punched, from his line of the sheet. A line that a user has typed has no such days. */
export function daysSeen({ attData }: Doc, { start }: Period): number[] {
  const { year, month } = chinaParts(start)
  const days = Object.keys(attData || {}).map((key) => chinaTime(year, month, Number(key.slice(1))))
  return days.sort((a, b) => a - b)
}

function judge(day: number, times: number[], { shift, start, end, up, down }: Windows): Entry {
  const came = times.find((time) => isIn(time, up))
  const left = times.findLast((time) => isIn(time, down))
  const lateMinute = came === undefined ? toNumber(shift.lateMinuteNo) : minutesBeyond(shift.lateMinute, came - start)
  const earlyMinute = left === undefined ? toNumber(shift.earlyMinuteNo) : minutesBeyond(shift.earlyMinute, end - left)
  const [hasCome, hasLeft] = [came !== undefined, left !== undefined]
  return {
    day,
    start: clockText(came),
    end: clockText(left),
    lateMinute,
    earlyMinute,
    vacation: 0,
    lackDuty: Number(!hasCome && !hasLeft),
    bubbDays: Number(hasCome || hasLeft),
    validDays: Number(hasCome && hasLeft),
    goodDays: Number(hasCome && hasLeft && !lateMinute && !earlyMinute),
    name: shift.name,
  }
}

function minutesBeyond(grace: unknown, seconds: number) {
  const missing = seconds - toNumber(grace) * 60
  return missing > 0 ? Math.round(missing / 60) : 0
}

/** The time of day of a punch, which may lie on the day before (below 0) or after (beyond 24:00). */
function clockText(seconds?: number) {
  if (seconds === undefined) return ''
  const clock = (seconds + DAY_SECONDS) % DAY_SECONDS
  const parts = [Math.floor(clock / 3600), Math.floor(clock / 60) % 60, clock % 60]
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
