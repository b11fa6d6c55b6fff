import {
  bookkeeping,
  checks,
  col,
  inner,
  locked,
  noDefault,
  noPrint,
  open,
  sheet,
  shown,
  slot,
  withoutDefaults,
} from '#model/columns.ts'
import type { TableData } from '#model/table.ts'

export default {
  symbols: '+',
  symboColname: ['unitPrice', 'buyPrice'],
  tbname: 'T_inDetail',
  tb_options: {
    tbname: '入库明细',
    ...sheet(),
    columns: [
      col('productId', '引用ID', 'cardObj', { ...noPrint, cardTbname: 'T_Product' }),
      col('unitpriceoption', '单价选项', 'autocomplete', {
        ...inner,
        ...noPrint,
        defaultVal: '统一价',
        source: ['统一价', '成交价', '', ''],
      }),
      col('name', '名称', 'autocomplete', { source: [] }),
      col('size', '规格', 'autocomplete', { source: [] }),
      col('quantity', '数量', 'number', { defaultVal: 0, funs: [checks.isNotEmpty()] }),
      col('unitPrice', '单价', 'digit', { ...noDefault, funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', { defaultVal: '张', source: [], funs: [checks.isNotEmpty()] }),
      ...withoutDefaults([
        col('formula', '公式', 'textarea', {
          ...noPrint,
          hidden: true,
          placeholder: '输入公式如：入库数量/(尺寸*厚度/1000000000000)',
        }),
        col('conQuantity', '入库数量', 'number', { ...noPrint, hidden: true }),
        col('conUnitPrice', '入库单价', 'digit', { ...noPrint, hidden: true }),
        col('conUnit', '入库单位', 'autocomplete', { ...noPrint, source: ['张', '吨', '平米', '米'] }),
      ]),
      col('amount', '金额', 'number', { ...locked, defaultVal: 12 }),
      col('orderNum', '采购号', 'text', noDefault),
      ...withoutDefaults(bookkeeping({ remark: { ...open, isPrint: true }, up_time: shown, register_ip: noPrint })),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '名称', 'name'),
      slot('图标', '', ''),
      slot('分类', '', ''),
      slot('其它', '规格', 'size'),
      slot('其它', '数量', 'quantity', true),
      slot('其它', '单价', 'unitPrice', true),
      slot('其它', '单位', 'unit', true),
      slot('其它', '金额', 'amount', true),
    ],
  },
} satisfies TableData
