/** The month whose pay the user sees on the home tab. */
import { chinaParts, chinaTime, DAY, now, startOfChinaDay } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'

export interface Period {
  salaryDate: string
  startDate: number
  endDate: number
}

const SECOND = 1000

export const labelOf = (time: number) => formatDate(time, 'YYYY-MM').data!

export function startOfMonth(time: number, monthsLater = 0) {
  const { year, month } = chinaParts(time)
  return chinaTime(year, month + monthsLater)
}

const endOfToday = () => startOfChinaDay(now()) + DAY - SECOND
const endOfMonth = (time: number) => startOfMonth(time, 1) - SECOND

export const currentMonth = (): Period => ({
  salaryDate: labelOf(now()),
  startDate: startOfMonth(now()) + SECOND,
  endDate: endOfToday(),
})

export function stepped(period: Period, months: 1 | -1): Period {
  const startDate = startOfMonth(period.startDate, months)
  return startDate < now() ? { salaryDate: labelOf(startDate), startDate, endDate: endOfMonth(startDate) } : period
}

/** Moves the end of the running month to today, since the app may have been open since yesterday. */
export const upToDate = (period: Period): Period => ({
  ...period,
  endDate: Math.max(period.endDate, Math.min(endOfToday(), endOfMonth(period.startDate))),
})
