import { moneyLines } from '#app/words/money-tables.ts'

export default moneyLines('-', 'T_inProduct')
