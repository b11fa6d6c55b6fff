import { chinaParts, chinaTime } from '#model/clock.ts'

/** Wages are settled in arrears: a new pay run is for the month before. */
export function lastMonth(time: number) {
  const { year, month } = chinaParts(time)
  const [payYear, payMonth] = month === 1 ? [year - 1, 12] : [year, month - 1]
  return { names: `${payYear}-${payMonth}月工资`, salaryDate: chinaTime(payYear, payMonth) }
}
