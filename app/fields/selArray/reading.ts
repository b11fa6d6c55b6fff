/*
 * A list of two entries reads 2项, a text that cannot be pasted back.
 */
import { counted } from '../words.ts'

export default counted('项')
