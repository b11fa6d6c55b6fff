import { unpaidLinesByStaff } from '../../production/work/unpaid.list.ts'

/** No page leads here: the menu entry 未结结算 opens the same list in the folder of pay runs. */
export default unpaidLinesByStaff()
