/** Dates for the demo books, which always cover the last weeks before today. */
import { chinaParts, chinaTime, DAY, now, startOfChinaDay } from '#model/clock.ts'

const seconds = (clock: string) => {
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  return hours * 3600 + minutes * 60
}

export const notAfterNow = (time: number) => Math.min(time, now())

export const ahead = (days: number, clock = '9:00') => startOfChinaDay(now()) + days * DAY + seconds(clock) * 1000

export const ago = (days: number, clock?: string) => notAfterNow(ahead(-days, clock))

export const minutesAgo = (minutes: number) => now() - minutes * 60_000

/** The month before this one: `end` is the first moment of this month. */
export function lastMonth() {
  const { year, month } = chinaParts(now())
  const start = chinaTime(year, month - 1)
  return { start, end: chinaTime(year, month), name: `${chinaParts(start).month}月` }
}
