import { bookkeeping, checks, col, sheet, slot } from '#model/columns.ts'
import type { TableData } from '#model/table.ts'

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
      col('unitPrice', '工价', 'digit', { funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', { defaultVal: '张', source: [], funs: [checks.isNotEmpty()] }),
      col('amount', '金额', 'number', { defaultVal: 0 }),
      ...bookkeeping(),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '引用ID', 'productId'),
      slot('图标', '已用', 'used'),
      slot('分类', '', ''),
      slot('其它', '小类', 'unitpriceoption', true),
      slot('其它', '摘要', 'name', true),
      slot('其它', '属性', 'size', true),
      slot('其它', '数量', 'quantity', true),
      slot('其它', '工价', 'unitPrice', true),
      slot('其它', '单位', 'unit', true),
      slot('其它', '金额', 'amount', true),
    ],
  },
} satisfies TableData
