import { words } from '../words.ts'

/** This type has no function `value`, since the user can't type such records: he picks them from a list. */
export default { text: words }
