import { bookkeeping, checks, col, labelledSlot, locked, editable, sheet, slot } from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

export default {
  tbname: 'T_declareMoneyDetail',
  tb_options: {
    tbname: '报销明细',
    ...sheet(),
    columns: [
      col('name', '名称', 'autocomplete', { source: [], funs: [checks.isNotEmpty()] }),
      col('size', '规格', 'autocomplete', { source: [], funs: [checks.isNotEmpty()] }),
      col('quantity', '数量', 'number', { funs: [checks.isNotEmpty()] }),
      col('unitPrice', '单价', 'digit', { funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', {
        defaultVal: '件',
        source: ['件', '个', 'pcs'],
        funs: [checks.isNotEmpty()],
      }),
      col('amount', '金额', 'number', { ...locked, defaultVal: 0 }),
      ...bookkeeping({ remark: { ...editable, title: '用途' } }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '名称', 'name'),
      slot('图标'),
      slot('分类'),
      labelledSlot('其它', '规格', 'size'),
      labelledSlot('其它', '数量', 'quantity'),
      labelledSlot('其它', '单价', 'unitPrice'),
      labelledSlot('其它', '单位', 'unit'),
      labelledSlot('其它', '金额', 'amount'),
    ],
  },
} satisfies TableData
