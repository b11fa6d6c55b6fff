/*
 * A cell tells only that there is a picture, not its address.
 */
import type { Reading } from '../words.ts'

export default { text: (value) => (value.length ? '图片' : '') } satisfies Reading
