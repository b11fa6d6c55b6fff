import { words } from '../words.ts'

/** There is no function `value`, since the user picks this record from a list and can't type its name. */
export default { text: words }
