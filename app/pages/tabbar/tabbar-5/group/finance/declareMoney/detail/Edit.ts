import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data)
