import { rightsPage } from '#app/templates/rightsPage.ts'
import data from './data.ts'

/** No page leads here: positions have rights, but wage schemes have none. */
export default rightsPage(data, { hiddenRows: ['商品名称'] })
