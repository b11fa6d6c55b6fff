import { words } from '../words.ts'

/** No `value`: the user picks this record from a list, and cannot type it. */
export default { text: words }
