import { moneyLines } from '#model/money-tables.ts'

export default moneyLines('-', 'T_inProduct')
