import { tablePage } from '#app/templates/tablePage.ts'
import data from './data.ts'

/** No page leads here: the administrator's list of résumés has no button for this spreadsheet. */
export default tablePage(data)
