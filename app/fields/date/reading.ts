import { timeText } from '../calendar/reading.ts'
import type { Reading } from '../words.ts'

export default { text: timeText('YYYY-MM-DD'), value: (text) => text } satisfies Reading
