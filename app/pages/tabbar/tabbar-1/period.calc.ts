/** The month of the personal overview, with its first and last moment. */
import { chinaParts, chinaTime, DAY, now, startOfChinaDay } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'

export interface Period {
  /** "YYYY-MM" */
  salaryDate: string
  startDate: number
  endDate: number
}

const SECOND = 1000

export const labelOf = (time: number) => formatDate(time, 'YYYY-MM').data!

/** The first moment of a month: of that of `time`, or of the one that is `away` months later. */
export function monthFrom(time: number, away = 0) {
  const { year, month } = chinaParts(time)
  return chinaTime(year, month + away)
}

const endOfToday = () => startOfChinaDay(now()) + DAY - SECOND
const endOfMonth = (time: number) => monthFrom(time, 1) - SECOND

/** Up to the end of today. */
export const currentMonth = (): Period => ({
  salaryDate: labelOf(now()),
  startDate: monthFrom(now()) + SECOND,
  endDate: endOfToday(),
})

/** One month on or back, but not into the future. */
export function stepped(period: Period, away: 1 | -1): Period {
  const startDate = monthFrom(period.startDate, away)
  return startDate < now() ? { salaryDate: labelOf(startDate), startDate, endDate: endOfMonth(startDate) } : period
}

/** The app may have been open since yesterday, or since last month. */
export const upToDate = (period: Period): Period => ({
  ...period,
  endDate: Math.max(period.endDate, Math.min(endOfToday(), endOfMonth(period.startDate))),
})
