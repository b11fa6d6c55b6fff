import { words } from '../words.ts'

/** The user picks the records, and cannot type them. */
export default { text: words }
