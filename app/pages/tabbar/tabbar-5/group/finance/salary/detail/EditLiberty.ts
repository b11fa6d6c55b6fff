import { freeLinePage } from '#app/templates/linePage.ts'
import data from './data.ts'

/** No page leads here: users cannot give a pay run the type 自定义. */
export default freeLinePage(data)
