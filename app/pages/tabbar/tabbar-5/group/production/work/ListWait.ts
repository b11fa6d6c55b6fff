/*
 * Serves the list of unpaid delivered lines as a page.
 */
import { unpaidLines } from './unpaid.list.ts'

export default unpaidLines()
