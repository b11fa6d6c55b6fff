/** Writes and reads times by the clock in China. But 2025-06-05, without a time, is midnight in UTC, as in browsers. */
import { failed, passed, type CheckResult } from './check/result.ts'
import { chinaParts, chinaTime, now } from './clock.ts'

type Parts = ReturnType<typeof chinaParts>

const two = (value: number) => String(value).padStart(2, '0')

const tokens: Record<string, [separator: string, write: (parts: Parts) => string | number]> = {
  YY: ['', ({ year }) => two(year % 100)],
  YYYY: ['', ({ year }) => year],
  M: ['-', ({ month }) => month],
  MM: ['-', ({ month }) => two(month)],
  D: ['-', ({ day }) => day],
  DD: ['-', ({ day }) => two(day)],
  h: [' ', ({ hour }) => hour],
  hh: [' ', ({ hour }) => two(hour)],
  m: [':', ({ minute }) => two(minute)],
  mm: [':', ({ minute }) => two(minute)],
  s: [':', ({ second }) => two(second)],
  ss: [':', ({ second }) => two(second)],
}

/** Columns can name this function as a check. It takes the separators from `tokens`, not from the pattern. */
export function formatDate(time?: unknown, pattern?: string): CheckResult<string> {
  const isMissing = time === undefined || time === null || time === ''
  const parts = chinaParts(isMissing ? now() : timeOf(time))
  if (Number.isNaN(parts.year)) return failed('日期错误', '1970-01-02')
  let text = ''
  for (const [at, name] of (pattern || 'YY-MM-DD hh:mm:ss').split(/[- :]/).entries()) {
    if (!Object.hasOwn(tokens, name)) return failed('日期错误', name)
    const [separator, write] = tokens[name]!
    text += (at ? separator : '') + write(parts)
  }
  return passed('格式化日期成功', text)
}

const ISO_DAY = /^\d{4}(-\d\d(-\d\d)?)?$/
const WITH_ZONE = /^\d{4}-\d\d-\d\dT.*(Z|[+-]\d\d:?\d\d)$/
const WRITTEN = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[ T](\d{1,2}):(\d{1,2})(?::(\d{1,2})(?:\.\d+)?)?)?$/

/** Milliseconds since 1970, from a number or a date text. NaN if it is neither. */
export function timeOf(value: unknown): number {
  if (typeof value === 'number') return value
  if (value instanceof Date) return value.getTime()
  const text = String(value).trim()
  if (/^\d{11,}$/.test(text)) return Number(text)
  if (WITH_ZONE.test(text)) return Date.parse(text)
  // in some browsers `Date.parse` takes 30 February for 2 March
  if (ISO_DAY.test(text)) return isDay(...(text.split('-').map(Number) as [number])) ? Date.parse(text) : NaN
  const [, year, month, day, hour, minute, second] = (WRITTEN.exec(text) ?? []).map((part) => Number(part ?? 0))
  if (!year || !isDay(year, month!, day!) || hour! > 24 || minute! > 59 || second! > 59) return NaN
  return chinaTime(year, month!, day!, hour, minute, second)
}

const TIME_OF_DAY = /^(\d{1,2}?)[:：]?(\d{1,2})$/

/** 8:30 as people type it: also with the colon of a Chinese keyboard, or with none. */
export function timeOfDay(text: unknown): [hour: number, minute: number] | undefined {
  const [, hour, minute] = TIME_OF_DAY.exec(String(text)) ?? []
  return hour ? [Number(hour), Number(minute)] : undefined
}

const WRITTEN_DAY = /^(\d{1,4})([-/])(\d{1,2})\2(\d{1,2})$/

/** Year, month and day of a text like 2003-12-05 or 2003/12/5, whether or not the calendar has the day. */
export function dayParts(text: unknown): [year: number, month: number, day: number] | undefined {
  const [, year, , month, day] = WRITTEN_DAY.exec(String(text)) ?? []
  return year ? [Number(year), Number(month), Number(day)] : undefined
}

export function isDay(year: number, month = 1, day = 1) {
  const date = new Date(Date.UTC(year, month - 1, day))
  return date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day
}
