import { tablePage } from '#app/templates/tablePage.ts'
import data from './data.ts'

/** No page leads here: the list of résumés, which only the administrator sees, offers no sheet. */
export default tablePage(data)
