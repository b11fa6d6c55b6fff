import { words } from '../words.ts'

/** No `value`: the user picks these records from a list, and cannot type them. */
export default { text: words }
