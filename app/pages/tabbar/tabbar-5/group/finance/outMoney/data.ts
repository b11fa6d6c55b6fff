import { moneyTable } from '#app/words/money-tables.ts'

export default moneyTable({
  tbname: 'T_outMoney',
  displayName: '付款',
  counterparty: '收款方',
  category: '应付款',
  kind: '付款类型',
  orderNumber: '采购单号',
  amountPaid: '实付额',
  settles: 'T_inProduct',
})
