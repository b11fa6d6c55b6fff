import { openItemsPage } from '#app/templates/openItemsPage.ts'
import data from './data.ts'

/** What the firm owes each supplier. A tap shows his unpaid deliveries on noEndDetail.ts. */
export default openItemsPage(data, { title: '应付列表' })
