/*
 * Turns the table description beside it into a list page.
 */
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

export default listPage(data, { titleSuffix: '列表' })
