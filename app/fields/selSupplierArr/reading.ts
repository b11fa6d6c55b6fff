import { words } from '../words.ts'

/** The user picks these records from a list. He can't type them, so no function `value` reads a typed text. */
export default { text: words }
