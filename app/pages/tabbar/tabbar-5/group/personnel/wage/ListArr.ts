import { rightsPage } from '#app/templates/rightsPage.ts'
import data from './data.ts'

export default rightsPage(data, { hiddenRows: ['商品名称'] })
