import { com } from '#app/common/data/com.ts'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

/** The list of all accounts. A user opens it to pick one, for example when he adds a contact or a friend. */
export default listPage(data, { icon: com.icon })
