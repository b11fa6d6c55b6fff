import { formatDate, timeOf } from '#model/dates.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

/** Other programs write 2025年6月5日 or 2025.6.5. */
const day = (text: string) => text.replace(/^(\d{4})[年.](\d{1,2})[月.](\d{1,2})日?/, '$1-$2-$3')

export const timeText = (pattern: string) => (value: unknown) =>
  Number.isNaN(timeOf(value)) ? words(value) : formatDate(value, pattern).data

export default {
  text: timeText('YYYY-MM-DD'),
  value: (text) => (Number.isNaN(timeOf(day(text))) ? undefined : timeOf(day(text))),
} satisfies Reading
