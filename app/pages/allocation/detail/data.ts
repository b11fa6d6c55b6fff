import { bookkeeping, col, locked, noPrint, sheet, shown, slot, withoutDefaults } from '#app/words/columns.ts'
import { conversionColumns } from '#app/words/goods-lines.ts'
import { derived } from '#app/words/heads.ts'
import { placeholderMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

const kept = { hidden: true, ...noPrint } as const

const columns = withoutDefaults([
  col('productId', '商品', 'cardObj', { ...noPrint, cardTbname: 'T_Product' }),
  col('quantity', '数量', 'number', { focus1: true }),
  col('unitpriceoption', '单价选项', 'radioGroup', kept),
  col('unitPrice', '单价', 'digit'),
  col('unit', '单位', 'autocomplete'),
  ...conversionColumns('出库'),
  col('amount', '金额', 'number', { ...locked, findTbname: 'T_formula' }),
  col('orderNum', '订单号', 'text'),
  col('gatherNum', '客单号', 'text'),
  col('oldQuantity', '旧的数量', 'text', kept),
  ...bookkeeping({ up_time: shown, register_ip: noPrint }),
])

export default {
  // the pages here, which no page opens yet, make lines for `T_outDetail`: nothing is stored under this name
  tbname: '22222',
  tb_options: {
    tbname: '出库明细',
    ...sheet(),
    columns,
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '商品', 'productId'),
      slot('图标'),
      slot('分类'),
      slot('其它', '数量', 'quantity'),
    ],
  },
  ...derived(columns),
  drawerData: placeholderMenu(),
} satisfies TableData
