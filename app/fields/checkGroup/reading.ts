/*
 * Shows the stored ids as the names of their choices; without a `value`, pasted texts are refused.
 */
import { choicesWith, choiceText } from '../radioGroup/reading.ts'
import type { Reading } from '../words.ts'

export default {
  find: choicesWith,
  // A single id outside a list takes the same path: 1001 becomes [1001].
  text: (value, column) =>
    [value]
      .flat()
      .map((one) => choiceText(one, column))
      .join(','),
} satisfies Reading
