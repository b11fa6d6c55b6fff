/*
 * Turns the table description beside it into a spreadsheet page.
 */
import { tablePage } from '#app/templates/tablePage.ts'
import data from './data.ts'

export default tablePage(data)
