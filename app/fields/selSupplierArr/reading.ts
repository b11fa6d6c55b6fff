import { words } from '../words.ts'

/** Picked, not typed. */
export default { text: words }
