import { rightsPage } from '#app/templates/rightsPage.ts'
import data from './data.ts'

/** No page leads here: only positions have rights. */
export default rightsPage(data, { hiddenRows: ['商品名称'] })
