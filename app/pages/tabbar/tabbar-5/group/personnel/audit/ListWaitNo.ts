/*
 * Shows the shared list of unpaid work lines, without the grouping by staff.
 */
import { unpaidLines } from '../../production/work/unpaid.list.ts'

export default unpaidLines()
