import { words } from '../words.ts'

/** There is no function `value`, since the user picks these records from a list and can't type their names. */
export default { text: words }
