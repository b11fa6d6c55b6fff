import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { readNumber } from '#model/typed-number.ts'

/** The search filter for numbers with these digits; undefined if the user searches for a word. */
const digits = (text: string) => (/^[-\d.]+$/.test(text) ? { $regex: text.replaceAll('.', '\\.') } : undefined)

export default { text: words, value: readNumber, find: digits } satisfies Reading
