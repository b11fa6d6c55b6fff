import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { asNumeral } from './numeral.ts'

/** Other programs hand over their sums as they show them: ¥1,234.50. */
export default {
  text: words,
  value: (text) => asNumeral(text.replace(/^([-+]?)\s*[¥￥]\s*/, '$1')),
} satisfies Reading
