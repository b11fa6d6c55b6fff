/*
 * Describes the lines of a delivery from a supplier. The stock settings, the conversion columns
 * and the card slots come from `goods-lines.ts`, which also serves the lines of outgoing
 * deliveries, so a change there affects both tables.
 */
import {
  bookkeeping,
  checks,
  col,
  hiddenAndLocked,
  locked,
  noDefault,
  noPrint,
  editable,
  sheet,
  shown,
  withoutDefaults,
} from '#app/words/columns.ts'
import { conversionColumns, goodsLineSlots, putsIntoStock } from '#app/words/goods-lines.ts'
import type { TableData } from '#model/table.ts'

/**
 * `putsIntoStock` is spread first, so a key written below it would replace the same key from it.
 * `unitpriceoption` keeps the label itself, such as 统一价, whereas the outgoing lines keep a code.
 */
export default {
  ...putsIntoStock,
  tbname: 'T_inDetail',
  tb_options: {
    tbname: '入库明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { ...noPrint, cardTbname: 'T_Product' }),
      col('unitpriceoption', '单价选项', 'autocomplete', {
        ...hiddenAndLocked,
        ...noPrint,
        defaultVal: '统一价',
        source: ['统一价', '成交价', '', ''],
      }),
      col('name', '名称', 'autocomplete', { source: [] }),
      col('size', '规格', 'autocomplete', { source: [] }),
      col('quantity', '数量', 'number', { defaultVal: 0, funs: [checks.isNotEmpty()] }),
      col('unitPrice', '单价', 'digit', { ...noDefault, funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', { defaultVal: '张', source: [], funs: [checks.isNotEmpty()] }),
      ...conversionColumns('入库'),
      col('amount', '金额', 'number', { ...locked, defaultVal: 12 }),
      col('orderNum', '采购号', 'text', { ...noDefault, placeholder: '采购单号' }),
      ...withoutDefaults(bookkeeping({ remark: { ...editable, isPrint: true }, up_time: shown, register_ip: noPrint })),
    ],
    listMode: goodsLineSlots('名称', '规格'),
  },
} satisfies TableData
