import { unpaidLinesByStaff } from '../../production/work/unpaid.list.ts'

/** No page leads here. The menu entry 未结结算 opens `finance/salary/ListWait.ts`, which shows the same list. */
export default unpaidLinesByStaff()
