import {
  bookkeeping,
  checks,
  col,
  labelledSlot,
  locked,
  noPrint,
  editable,
  sheet,
  shown,
  slot,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** Deliveries from suppliers. The goods on their lines go into stock. */
export default {
  tbname: 'T_inProduct',
  printType: 'draftPrint',
  helphInfo: { list: '点击选中要操作的卡片' }, // no code reads this, but don't delete it
  tb_options: {
    tbname: '商品入库',
    ...sheet(),
    columns: [
      col('supplier', '供应商', 'selSupplier', { selTbname: 'T_groupBook', funs: [checks.isNotEmpty()] }),
      col('storeLocation', '仓库位置', 'autocomplete', { hidden: true, defaultVal: '默认', source: ['默认'] }),
      col('type', '类型', 'autocomplete', { defaultVal: '商品', source: ['商品', '自定义', '', ''] }),
      col('inNumber', '入库单号', 'text', { ...locked, funs: [checks.fills('formCodeNumber')] }),
      col('names', '系列名称', 'text', { funs: [checks.isNotEmpty()] }),
      col('orderNums', '采购单号', 'text', { funs: [checks.fills('supplierCodeNumber')] }),
      col('detail', '明细', 'cardArray', { defaultVal: [], cardTbname: 'T_Product' }),
      col('amount', '金额', 'number', { ...locked, defaultVal: 0 }),
      col('discount', '优惠额', 'number', { defaultVal: 0 }),
      col('dueAmount', '应付额', 'number', { ...locked, defaultVal: 0 }),
      col('startDate', '开始日期', 'calendar', { ...noPrint, hidden: true }),
      col('endDate', '结束日期', 'calendar', { ...noPrint, hidden: true }),
      ...bookkeeping({ images: editable, register_date: { isPrint: true }, up_time: shown, register_ip: noPrint }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '供应商', 'supplier'),
      slot('图标'),
      slot('分类', '类型', 'type'),
      labelledSlot('其它', '系列名称', 'names'),
      labelledSlot('其它', '采购单号', 'orderNums'),
      labelledSlot('其它', '应付额', 'dueAmount'),
      slot('其它', '创建时间', 'register_date'),
    ],
  },
} satisfies TableData
