import { words } from '../words.ts'

/** The user can't type this value: he picks a record from a list. So no function `value` reads a typed text. */
export default { text: words }
