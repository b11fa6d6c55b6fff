import { openItemsPage } from '#app/templates/openItemsPage.ts'
import data from './data.ts'

/** The deliveries of one supplier that the firm has not paid. */
export default openItemsPage(data, { title: '应付列表' })
