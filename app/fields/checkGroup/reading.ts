import { choiceText } from '../radioGroup/reading.ts'
import type { Reading } from '../words.ts'

export default {
  text: (value, column) =>
    [value]
      .flat()
      .map((one) => choiceText(one, column))
      .join(','),
} satisfies Reading
