import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { readNumber } from './numeral.ts'

export default { text: words, value: readNumber } satisfies Reading
