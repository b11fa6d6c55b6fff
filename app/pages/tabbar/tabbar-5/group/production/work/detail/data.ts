/*
 * Describes the single lines of a piece-work record, each of which can refer to a delivery line in
 * T_outDetail through productId. The form in Edit.ts passes the whole line to pieceWorkPay and
 * stores the result in amount.
 */
import { bookkeeping, checks, confidential, col, sheet } from '#app/words/columns.ts'
import { settledLineSlots } from '#app/words/money-tables.ts'
import type { TableData } from '#model/table.ts'

/**
 * Quantity, price and unit are checked for being filled. The amount has no such check, as it is
 * calculated.
 */
export default {
  symbols: '+',
  tbname: 'T_workDetail',
  tb_options: {
    tbname: '记工明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { cardTbname: 'T_outDetail' }),
      col('unitpriceoption', '小类', 'autocomplete', { defaultVal: '提成', source: ['提成', '', '', ''] }),
      col('name', '摘要', 'text', { source: [] }),
      col('size', '属性', 'text', { source: [] }),
      col('quantity', '数量', 'number', { defaultVal: 0, funs: [checks.isNotEmpty()] }),
      col('unitPrice', '工价', 'digit', { ...confidential, funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', { defaultVal: '张', source: [], funs: [checks.isNotEmpty()] }),
      col('amount', '金额', 'number', { ...confidential, defaultVal: 0 }),
      ...bookkeeping(),
    ],
    listMode: settledLineSlots('工价'),
  },
} satisfies TableData
