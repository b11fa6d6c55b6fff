import { freeLinePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default freeLinePage(data)
