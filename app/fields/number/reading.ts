import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { readNumber } from '#model/numeral.ts'

/** The filter for numbers that contain the digits for which the user searches; none if he searches for a word. */
const digits = (text: string) => (/^[-\d.]+$/.test(text) ? { $regex: text.replaceAll('.', '\\.') } : undefined)

export default { text: words, value: readNumber, find: digits } satisfies Reading
