/** From somebody's punches to the line that an attendance sheet has of him, judged by his shifts. */
import { sum, toNumber } from './amount.ts'
import { chinaParts, chinaTime, startOfChinaDay } from './clock.ts'
import type { Doc } from './request.ts'

/** What happens at its two ends belongs to it only where somebody says so. */
export interface Period {
  start: number
  end: number
}

/** The month in which a time lies; its end is the beginning of the next one. */
export function monthOf(time: number): Period {
  const { year, month } = chinaParts(time)
  return { start: chinaTime(year, month), end: chinaTime(year, month + 1) }
}

/** Punches and staff name each other by job numbers, which machines may write without the zeros in front. */
export const jobNumberOf = ({ jobNum }: Doc) =>
  String(jobNum ?? '')
    .trim()
    .replace(/^0+(?=\d+$)/, '')

/** One shift on one day. The flags are 1 or 0, to be summed. */
interface Entry {
  day: number
  start: string
  end: string
  lateMinute: number
  earlyMinute: number
  vacation: number
  lackDuty: number
  bubbDays: number
  validDays: number
  goodDays: number
  name: string
}

/** Nothing for somebody without a punch in the period. A day without one is no absence. */
export function attendanceLine(staff: Doc, punches: number[], shifts: Doc[], period: Period): Doc | undefined {
  const windows = shifts.map(windowsOf)
  const days = [...byDay(punches, period, Math.max(0, ...windows.map(({ dawn }) => dawn)))]
  if (!days.length) return undefined
  const judged = windows.length ? days.map(([day, times]) => windows.map((shift) => judge(day, times, shift))) : []
  const total = (field: 'lateMinute' | 'earlyMinute' | 'lackDuty' | 'vacation') =>
    sum(...judged.flat().map((entry) => entry[field]))
  /** An empty field counts as none, and says that there was nothing to count. */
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

const A_DAY = 86_400

/** In seconds after midnight; what ends on the next morning counts on past 24:00. */
interface Windows {
  shift: Doc
  start: number
  end: number
  up: [number, number]
  down: [number, number]
  /** So many seconds of the next day belong to this one. */
  dawn: number
}

function windowsOf(shift: Doc): Windows {
  const [start, end, upStart, upEnd, downStart, downEnd] = [
    shift.start,
    shift.end,
    shift.upStart,
    shift.upEnd,
    shift.downStart,
    shift.downEnd,
  ].map(secondsOf) as [number, number, number, number, number, number]
  const isOvernight = isFilled(shift.downEnd) && downEnd < start
  const after = (time: number, before: number) => (isOvernight && time < before ? time + A_DAY : time)
  return {
    shift,
    start,
    end: after(end, start),
    up: [upStart, after(upEnd, upStart)],
    down: [after(downStart, start), after(downEnd, start)],
    // the last second of the window is still in it
    dawn: isOvernight ? downEnd + 1 : 0,
  }
}

const isFilled = (value: unknown) => value !== undefined && value !== null && value !== ''

/** A time of day is written as "8:00"; anything else is read as a number, and no punch lies at what is none. */
function secondsOf(value: unknown): number {
  const parts = String(value ?? '').split(':')
  return parts.length === 2 ? Number(parts[0]) * 3600 + Number(parts[1]) * 60 : Number(value ?? 0)
}

/** The times of each day, by the day of the month. */
function byDay(punches: number[], { start, end }: Period, dawn: number): Map<number, number[]> {
  const days = new Map<number, number[]>()
  for (const time of [...punches].sort((a, b) => a - b)) {
    const moved = time - dawn * 1000
    if (time <= start || moved < start || moved >= end) continue
    const { day } = chinaParts(moved)
    const seconds = Math.floor((time - startOfChinaDay(moved)) / 1000)
    const known = days.get(day)
    if (known) known.push(seconds)
    else days.set(day, [seconds])
  }
  return days
}

function judge(day: number, times: number[], { shift, start, end, up, down }: Windows): Entry {
  const came = times.find((time) => isIn(time, up))
  const left = times.findLast((time) => isIn(time, down))
  const lateMinute = came === undefined ? toNumber(shift.lateMinuteNo) : minutes(came - start, shift.lateMinute)
  const earlyMinute = left === undefined ? toNumber(shift.earlyMinuteNo) : minutes(end - left, shift.earlyMinute)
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

const isIn = (time: number, [from, to]: [number, number]) => from <= time && time <= to

/** What is missing beyond the grace, to the nearest minute. */
function minutes(seconds: number, grace: unknown) {
  const missing = seconds - toNumber(grace) * 60
  return missing > 0 ? Math.round(missing / 60) : 0
}

function clockText(seconds?: number) {
  if (seconds === undefined) return ''
  const parts = [Math.floor(seconds / 3600) % 24, Math.floor(seconds / 60) % 60, seconds % 60]
  return parts.map((part) => String(part).padStart(2, '0')).join(':')
}
