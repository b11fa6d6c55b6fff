/** The month that the personal overview is about, and the time that it covers. */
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

/** The first moment of the month that lies so many months away. */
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

/** One month on or back, whole. A month that has not begun is none. */
export function stepped(period: Period, away: 1 | -1): Period {
  const startDate = monthFrom(period.startDate, away)
  return startDate < now() ? { salaryDate: labelOf(startDate), startDate, endDate: endOfMonth(startDate) } : period
}

/** The app stays open over midnight, and the month goes on. */
export const upToDate = (period: Period): Period => ({
  ...period,
  endDate: Math.max(period.endDate, Math.min(endOfToday(), endOfMonth(period.startDate))),
})
