import { chinaParts, chinaTime } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import type { Doc } from '#model/request.ts'

type Subject = '工资' | '考勤'

/** Wages are settled in arrears: a new pay run, and the attendance sheet it reads, are for the month before. */
export function lastMonth(time: number, subject: Subject) {
  const { year, month } = chinaParts(time)
  const salaryDate = chinaTime(year, month - 1)
  return { names: monthName(salaryDate, subject), salaryDate }
}

/** Without a zero before the month, as people say it. */
export function monthName(time: number, subject: Subject) {
  const { year, month } = chinaParts(time)
  return `${year}-${month}月${subject}`
}

/** "2026-04", whatever day of the month was picked; empty without a date. */
export const monthOfRecord = ({ salaryDate }: Doc): string => (salaryDate ? formatDate(salaryDate, 'YYYY-MM').data : '')
