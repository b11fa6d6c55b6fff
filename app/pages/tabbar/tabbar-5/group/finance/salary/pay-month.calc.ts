import { chinaParts, chinaTime } from '#model/clock.ts'

/** Wages are settled in arrears: a new pay run, and the attendance sheet it reads, are for the month before. */
export function lastMonth(time: number, subject: '工资' | '考勤') {
  const { year, month } = chinaParts(time)
  const [payYear, payMonth] = month === 1 ? [year - 1, 12] : [year, month - 1]
  return { names: `${payYear}-${payMonth}月${subject}`, salaryDate: chinaTime(payYear, payMonth) }
}
