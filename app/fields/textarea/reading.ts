/*
 * Keeps typed text unchanged, with 50 characters as the default limit.
 */
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

export default { text: words, value: (text) => text, mostCharacters: 50 } satisfies Reading
