import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { readNumber } from '#model/numeral.ts'

/** No number holds a letter: there is none to look for. */
const digits = (text: string) => (/^[-\d.]+$/.test(text) ? { $regex: text.replaceAll('.', '\\.') } : undefined)

export default { text: words, value: readNumber, find: digits } satisfies Reading
