import { timeOf } from '#model/dates.ts'
import { timeText, written } from '../calendar/reading.ts'
import type { Reading } from '../words.ts'

export default {
  text: timeText('YYYY-MM-DD hh:mm'),
  value: written('YYYY-MM-DD hh:mm:ss'),
  order: timeOf,
} satisfies Reading
