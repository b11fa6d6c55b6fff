/*
 * Cells show minutes, but stored texts have seconds too: 2025年6月5日 is stored as 2025-06-05
 * 00:00:00.
 */
import { timeOf } from '#model/dates.ts'
import { shownAs, storedAs } from '../calendar/reading.ts'
import type { Reading } from '../words.ts'

export default {
  text: shownAs('YYYY-MM-DD hh:mm'),
  value: storedAs('YYYY-MM-DD hh:mm:ss'),
  order: timeOf,
} satisfies Reading
