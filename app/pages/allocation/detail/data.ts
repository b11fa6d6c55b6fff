import { bookkeeping, col, locked, noPrint, sheet, shown, slot, withoutDefaults } from '#app/words/columns.ts'
import { conversionColumns } from '#app/words/goods-lines.ts'
import { headsAndFields } from '#app/words/heads.ts'
import { placeholderMenu } from '#app/words/menus.ts'
import type { TableData } from '#model/table.ts'

const neverShown = { hidden: true, ...noPrint } as const

const columns = withoutDefaults([
  col('productId', '商品', 'cardObj', { ...noPrint, cardTbname: 'T_Product' }),
  col('quantity', '数量', 'number', { focus1: true }), // unused: `focus1`
  col('unitpriceoption', '单价选项', 'radioGroup', neverShown),
  col('unitPrice', '单价', 'digit'),
  col('unit', '单位', 'autocomplete'),
  ...conversionColumns('出库'),
  col('amount', '金额', 'number', { ...locked, findTbname: 'T_formula' }), // unused: `findTbname`
  col('orderNum', '订单号', 'text'),
  col('gatherNum', '客单号', 'text'),
  col('oldQuantity', '旧的数量', 'text', neverShown),
  ...bookkeeping({ up_time: shown, register_ip: noPrint }),
])

/** Lines of deliveries to customers, for the pages of this folder. No other page has a link to these pages yet. */
export default {
  // `goodsOut` puts the real name `T_outDetail` in its place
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
  ...headsAndFields(columns),
  drawerData: placeholderMenu(),
} satisfies TableData
