import { openItemsPage } from '#app/templates/openItemsPage.ts'
import data from './data.ts'

/** What each customer owes. A tap shows his unpaid deliveries on noEndDetail.ts. */
export default openItemsPage(data, { title: '应收列表', canShareSums: true })
