import { words } from '../words.ts'
import type { Reading } from '../words.ts'
import { readNumber } from '#model/numeral.ts'

/** A search for letters finds no number. */
const digits = (text: string) => (/^[-\d.]+$/.test(text) ? { $regex: text.replaceAll('.', '\\.') } : undefined)

export default { text: words, value: readNumber, find: digits } satisfies Reading
