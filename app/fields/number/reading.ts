import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { readNumber } from '#model/typed-number.ts'

/** For searches: finds numbers with these digits. Undefined if the user searches for a word. */
const digits = (text: string) => (/^[-\d.]+$/.test(text) ? { $regex: text.replaceAll('.', '\\.') } : undefined)

export default { text: words, value: readNumber, find: digits } satisfies Reading
