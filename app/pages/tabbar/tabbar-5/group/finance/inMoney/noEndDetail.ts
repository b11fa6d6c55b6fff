import { openItemsPage } from '#app/templates/openItemsPage.ts'
import data from './data.ts'

/** The deliveries that one customer has not paid. */
export default openItemsPage(data, { title: '应收列表' })
