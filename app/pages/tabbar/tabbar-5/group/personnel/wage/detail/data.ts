import { bookkeeping, col, labelledSlot, rows, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/**
 * The lines of a wage scheme: commissions and allowances. A pay run calculates only the line named 业务抽成. The user
 * types the amounts of all other lines into the pay run.
 */
export default {
  tbname: 'T_wageDetail',
  tb_options: {
    tbname: '待遇明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { cardTbname: 'T_otherWage' }),
      col('unitpriceoption', '小类', 'autocomplete', { hidden: true, defaultVal: '0', source: ['0', '', '', ''] }),
      col('name', '名称', 'text'),
      col('size', '属性', 'text'),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '引用ID', 'productId'),
      slot('图标', '已用', 'used'),
      slot('分类'),
      labelledSlot('其它', '小类', 'unitpriceoption'),
      labelledSlot('其它', '名称', 'name'),
      labelledSlot('其它', '属性', 'size'),
    ],
  },
  defaultData: rows(['productId', 'unitpriceoption', 'name', 'size'], ['无', '无', '', '']),
} satisfies TableData
