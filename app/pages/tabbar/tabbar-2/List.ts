import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

/** No page leads here, nor to `Table.ts`: the friends are on the tab `tabbar-2.ts`. */
export default listPage(data, { titleSuffix: '列表' })
