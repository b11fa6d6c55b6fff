import { rightsPage } from '#app/templates/rightsPage.ts'
import data from './data.ts'

export default rightsPage(data, { titlesLeftOut: ['商品名称'] })
