/*
 * Leaves the whole reading to `entryCount`, with 条 as the unit.
 */
import { entryCount } from '../words.ts'

export default entryCount('条')
