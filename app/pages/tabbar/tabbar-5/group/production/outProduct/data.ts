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
  withoutDefaults,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** Deliveries to customers. The goods on their lines leave the stock. */
export default {
  tbname: 'T_outProduct',
  printType: 'draftPrint',
  findType: 'SeDetail', // no code reads this, but don't delete it
  tb_options: {
    tbname: '商品出库',
    ...sheet(),
    columns: [
      col('supplier', '客户', 'selSupplier', { selTbname: 'T_groupBook', funs: [checks.isNotEmpty()] }),
      col('storeLocation', '仓库位置', 'autocomplete', {
        ...noPrint,
        hidden: true,
        defaultVal: '默认',
        source: ['默认'],
      }),
      col('type', '类型', 'autocomplete', {
        ...noPrint,
        defaultVal: '商品',
        source: ['商品', '自定义'],
        funs: [checks.isNotEmpty()],
      }),
      col('outNumber', '出库单号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('names', '系列名称', 'text', { funs: [checks.isNotEmpty()] }),
      col('orderNums', '客单号', 'text', { funs: [checks.fills('supplierCodeNumber', { ind: 5 })] }),
      col('detail', '明细', 'cardArray', { cardTbname: 'T_Product' }),
      col('amount', '金额', 'number', locked),
      col('discount', '优惠额', 'number'),
      col('dueAmount', '应收额', 'number', locked),
      ...withoutDefaults(
        bookkeeping({
          images: editable,
          remark: editable,
          register_date: { isPrint: true },
          up_time: shown,
          register_ip: noPrint,
        }),
        { except: 'register_date' },
      ),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '客户', 'supplier'),
      slot('图标'),
      slot('分类', '类型', 'type'),
      labelledSlot('其它', '系列名称', 'names'),
      labelledSlot('其它', '客单号', 'orderNums'),
      labelledSlot('其它', '应收额', 'dueAmount'),
      slot('其它', '创建时间', 'register_date'),
    ],
  },
} satisfies TableData
