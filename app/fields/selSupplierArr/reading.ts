import { words } from '../words.ts'

/** Without `value`, since the user picks these records from a list, and cannot type them. */
export default { text: words }
