import { unpaidLinesByStaff } from '../../production/work/unpaid.list.ts'

export default unpaidLinesByStaff()
