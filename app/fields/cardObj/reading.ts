import { words } from '../words.ts'

/** The user picks this record from a list. He can't type it, so no function `value` reads a typed text. */
export default { text: words }
