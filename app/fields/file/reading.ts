/*
 * Leaves the whole reading to `entryCount`, with 个文件 as the unit.
 */
import { entryCount } from '../words.ts'

export default entryCount('个文件')
