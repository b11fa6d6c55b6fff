import { words } from '../words.ts'

/** Without `value`, since the user picks this record from a list, and cannot type it. */
export default { text: words }
