import { moneyTable } from '#app/words/money-tables.ts'

export default moneyTable({
  tbname: 'T_inMoney',
  displayName: '收款',
  counterparty: '付款方',
  category: '应收款',
  kind: '收款类型',
  orderNumber: '客单号',
  amountPaid: '实收额',
  settles: 'T_outProduct',
})
