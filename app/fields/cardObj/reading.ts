import { words } from '../words.ts'

/** This type has no function `value`, since the user can't type such a record: he picks it from a list. */
export default { text: words }
