import { phoneOf } from '#model/phone.ts'
import { titleOf } from '#app/tables.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

export default {
  text: (value, { namesTable }) => (namesTable ? titleOf(String(value)) : words(value)),
  value: (text, { inputmode }) => (inputmode === 'tel' ? phoneOf(text) : text),
} satisfies Reading
