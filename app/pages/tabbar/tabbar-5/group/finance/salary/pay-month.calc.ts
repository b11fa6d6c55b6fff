import { chinaParts, chinaTime } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import type { Doc } from '#model/request.ts'

type Subject = '工资' | '考勤'

/** The forms for a new pay run and for a new attendance sheet begin with last month. */
export function lastMonth(time: number, subject: Subject) {
  const { year, month } = chinaParts(time)
  const salaryDate = chinaTime(year, month - 1)
  return { names: monthName(salaryDate, subject), salaryDate }
}

export function monthName(time: number, subject: Subject) {
  const { year, month } = chinaParts(time)
  return `${year}-${month}月${subject}`
}

/** The record's month, such as "2026-04". If it changes, the form makes new lines. */
export const monthOfRecord = ({ salaryDate }: Doc): string => (salaryDate ? formatDate(salaryDate, 'YYYY-MM').data : '')
