import { openItemsPage } from '#app/templates/openItemsPage.ts'
import data from './data.ts'

export default openItemsPage(data, { title: '应收列表' })
