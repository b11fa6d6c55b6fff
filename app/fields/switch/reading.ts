/*
 * Shows a switch as its column's on or off word, and reads typed words back as '1' or '0'.
 */
import { isOn, onOffWords } from '../onOff.ts'
import type { Reading } from '../words.ts'

export default {
  text: (value, column) => onOffWords(column)[isOn(value) ? 0 : 1],
  find: (text, column) => (onOffWords(column)[0].includes(text) ? { $in: ['1', 1] } : undefined),
  value: (text) => (['1', '是', '男'].includes(text) ? '1' : ['0', '否', '女'].includes(text) ? '0' : undefined),
} satisfies Reading
