import { timeOf } from '#model/dates.ts'
import { timeText } from '../calendar/reading.ts'
import type { Reading } from '../words.ts'

export default { text: timeText('YYYY-MM-DD'), value: (text) => text, order: timeOf } satisfies Reading
