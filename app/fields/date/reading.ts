import { timeOf } from '#model/dates.ts'
import { timeText, written } from '../calendar/reading.ts'
import type { Reading } from '../words.ts'

export default { text: timeText('YYYY-MM-DD'), value: written('YYYY-MM-DD'), order: timeOf } satisfies Reading
