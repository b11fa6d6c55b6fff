import { chinaTime, now } from '#model/clock.ts'
import { formatDate, timeOf } from '#model/dates.ts'
import type { Column } from '#model/table.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

/** Other programs write 2025年6月5日 or 2025.6.5. */
const withDashes = (text: string) => text.replace(/^(\d{4})[年.](\d{1,2})[月.](\d{1,2})日?/, '$1-$2-$3')

export const shownAs = (pattern: string) => (value: unknown) =>
  Number.isNaN(timeOf(value)) ? words(value) : formatDate(value, pattern).data

/** The first and last millisecond of the year, month or day for which the user searches: 2025, 2025-6 or 2025-06-05. */
function span(text: string) {
  const [, year, month, date] = (/^(\d{4})(?:-(\d\d?))?(?:-(\d\d?))?$/.exec(withDashes(text)) ?? []).map(Number)
  if (!year) return undefined
  const next: [number, number, number] = date
    ? [year, month!, date + 1]
    : month
      ? [year, month + 1, 1]
      : [year + 1, 1, 1]
  return { $gte: chinaTime(year, month || 1, date || 1), $lte: chinaTime(...next) - 1 }
}

/** Returns undefined if there is no such day, or if a birthday would be in the future. */
function value(text: string, { yearsBack }: Column) {
  const time = timeOf(withDashes(text))
  return Number.isNaN(time) || (yearsBack && time > now()) ? undefined : time
}

export const storedAs = (pattern: string) => (text: string, column: Column) => {
  const time = value(text, column)
  return time === undefined ? undefined : formatDate(time, pattern).data
}

export default {
  find: span,
  order: timeOf,
  text: shownAs('YYYY-MM-DD'),
  value,
} satisfies Reading
