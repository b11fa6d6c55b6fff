import { words } from '../words.ts'

/** The user picks the record, and cannot type it. */
export default { text: words }
