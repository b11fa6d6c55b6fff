import {
  bookkeeping,
  checks,
  choices,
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
  symbols: '-',
  symboColname: ['unitPrice', 'buyPrice'],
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
        ...inner,
        ...noPrint,
        defaultVal: '0',
        items: choices({ 统一价: '0', 成交价: '1' }),
      }),
      col('name', '名称', 'autocomplete', { source: [] }),
      col('size', '规格', 'autocomplete', { source: [] }),
      col('quantity', '数量', 'number', { funs: [checks.isNotEmpty()] }),
      col('unitPrice', '单价', 'digit', { funs: [checks.isNotEmpty()] }),
      col('unit', '单位', 'autocomplete', { defaultVal: '张', source: [], funs: [checks.isNotEmpty()] }),
      ...withoutDefaults([
        col('formula', '公式', 'textarea', {
          ...noPrint,
          hidden: true,
          placeholder: '输入公式如：出库数量/(尺寸*厚度/1000000000000)',
        }),
        col('conQuantity', '出库数量', 'number', { ...noPrint, hidden: true }),
        col('conUnitPrice', '出库单价', 'digit', { ...noPrint, hidden: true }),
        col('conUnit', '出库单位', 'autocomplete', {
          ...noPrint,
          source: ['张', '吨', '平米', '米'],
          placeholder: '需要转换时才输入',
        }),
      ]),
      col('amount', '金额', 'number', locked),
      ...withoutDefaults([
        col('orderNum', '客单号', 'text'),
        col('oldQuantity', '旧的数量', 'text', { ...noPrint, hidden: true }),
        ...bookkeeping({ remark: { ...open, isPrint: true }, up_time: shown, register_ip: noPrint }),
      ]),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '名称描述', 'name'),
      slot('图标', '', ''),
      slot('分类', '', ''),
      slot('其它', '规格尺寸', 'size'),
      slot('其它', '数量', 'quantity', true),
      slot('其它', '单价', 'unitPrice', true),
      slot('其它', '单位', 'unit', true),
      slot('其它', '金额', 'amount', true),
    ],
  },
} satisfies TableData
