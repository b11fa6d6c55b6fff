import { com } from '#app/common/data/com.ts'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

export default listPage(data, { icon: com.icon })
