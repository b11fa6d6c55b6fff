/** Converts a time into what the wheels of the date picker show, and back. The wheels show China time. */
import { chinaParts, chinaTime, now } from '#model/clock.ts'
import { timeOf } from '#model/dates.ts'

export interface Wheels {
  date: string[]
  time: string[]
}

const digits = (...values: number[]) => values.map((value) => String(value).padStart(2, '0'))

/** Some records hold 0 for a missing time. */
export const timeIn = (value: unknown): number | undefined => {
  const time = value ? timeOf(value) : NaN
  return Number.isNaN(time) ? undefined : time
}

export function yearsAgo(years = 0): number {
  const { year, month, day, hour, minute } = chinaParts(now())
  return chinaTime(year - years, month, day, hour, minute)
}

export function wheelsOf(time = now()): Wheels {
  const { year, month, day, hour, minute } = chinaParts(time)
  return { date: digits(year, month, day), time: digits(hour, minute) }
}

export function timeFrom({ date, time }: Wheels, timed = true): number {
  const [year, month, day] = date.map(Number)
  const [hour, minute] = timed ? time.map(Number) : []
  return chinaTime(year!, month!, day, hour, minute)
}

/** The picker expects its first and last day in the time zone of the phone. */
export function boundOf(time: number) {
  const { year, month, day } = chinaParts(time)
  return new Date(year, month - 1, day)
}
