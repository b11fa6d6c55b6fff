/*
 * Sorts by time, not by text, and refuses a typed text that is no day.
 */
import { timeOf } from '#model/dates.ts'
import { shownAs, storedAs } from '../calendar/reading.ts'
import type { Reading } from '../words.ts'

export default { text: shownAs('YYYY-MM-DD'), value: storedAs('YYYY-MM-DD'), order: timeOf } satisfies Reading
