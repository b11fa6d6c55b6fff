/*
 * Describes the lines of a delivery to a customer, the counterpart of the incoming lines. It takes
 * its stock settings from `takesFromStock` and shares the builders for conversion columns and card
 * slots with that table.
 */
import {
  bookkeeping,
  checks,
  choices,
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
import { conversionColumns, goodsLineSlots, takesFromStock } from '#app/words/goods-lines.ts'
import type { TableData } from '#model/table.ts'

/**
 * `unitpriceoption` stores '0' for 统一价 and '1' for 成交价, while the incoming lines store the label,
 * so code that handles both tables can't compare the two values directly. `withoutDefaults` wraps
 * `orderNum` and `oldQuantity` together with the bookkeeping columns, so a column moved out of
 * that array no longer passes through it.
 */
export default {
  ...takesFromStock,
  tbname: 'T_outDetail',
  icon: [
    ['lucency.png', 'qizhi.png', 'gantanhao.png'],
    ['#ffffff', '#ffffff', '#ffffff'],
  ],
  tb_options: {
    tbname: '出库明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { ...noPrint, ...noDefault, cardTbname: 'T_Product' }),
      col('unitpriceoption', '单价选项', 'radioGroup', {
        ...hiddenAndLocked,
        ...noPrint,
        defaultVal: '0',
        items: choices({ 统一价: '0', 成交价: '1' }),
      }),
      col('name', '名称', 'autocomplete', { source: [] }),
      col('size', '规格', 'autocomplete', { source: [] }),
      col('quantity', '数量', 'number', { funs: [checks.isNotEmpty()] }),
      col('unitPrice', '单价', 'digit', { funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', { defaultVal: '张', source: [], funs: [checks.isNotEmpty()] }),
      ...conversionColumns('出库', { placeholder: '需要转换时才输入' }),
      col('amount', '金额', 'number', locked),
      ...withoutDefaults([
        col('orderNum', '客单号', 'text', { placeholder: '客户的单号' }),
        col('oldQuantity', '旧的数量', 'text', { ...noPrint, hidden: true }),
        ...bookkeeping({ remark: { ...editable, isPrint: true }, up_time: shown, register_ip: noPrint }),
      ]),
    ],
    listMode: goodsLineSlots('名称描述', '规格尺寸'),
  },
} satisfies TableData
