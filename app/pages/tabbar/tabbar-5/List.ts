import { com } from '#app/common/data/com.ts'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

/** The accounts of all users. The user picks one here, for a contact or a friend, for example. */
export default listPage(data, { icon: com.icon })
