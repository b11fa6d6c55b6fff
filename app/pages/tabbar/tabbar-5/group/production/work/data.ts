import {
  bookkeeping,
  checks,
  confidential,
  col,
  labelledSlot,
  locked,
  editable,
  sheet,
  slot,
} from '#app/words/columns.ts'
import type { TableData } from '#model/table.ts'

/** Piece work. Its lines pay a worker, mostly for goods that he has made and that have been delivered. */
export default {
  findType: 'SeDetail', // no code reads this, but don't delete it
  serialCodeInd: 3,
  tbname: 'T_work',
  isPieceWork: true,
  hiddenFromVisitors: ['unitPrice', 'amount', 'discount', 'dueAmount'],
  tb_options: {
    tbname: '记工',
    ...sheet(),
    columns: [
      col('supplier', '员工', 'selSupplier', { selTbname: 'T_staff', funs: [checks.isNotEmpty()] }),
      col('source', '类目', 'autocomplete', {
        hidden: true,
        defaultVal: '提成',
        source: ['提成', '固定', '', ''],
      }),
      col('type', '类别', 'autocomplete', {
        defaultVal: '商品出库',
        source: ['商品出库', '自定义', '订单', ''],
        funs: [checks.isNotEmpty()],
      }),
      col('serialNumber', '流水号', 'text', { ...locked, funs: [checks.fills('formCodeNumber', { ind: 3 })] }),
      col('names', '名称', 'text', { funs: [checks.isNotEmpty()] }),
      col('orderNums', '客单号', 'text', { placeholder: '客户的单号' }),
      col('detail', '明细', 'cardArray', { defaultVal: [], cardTbname: 'T_outDetail' }),
      col('amount', '总金额', 'number', { ...locked, ...confidential, defaultVal: 0 }),
      col('discount', '调整额', 'number', { ...locked, ...confidential, defaultVal: 0 }),
      col('dueAmount', '实额', 'number', { ...locked, ...confidential, defaultVal: 0 }),
      col('startDate', '开始日期', 'calendar', { hidden: true }),
      col('endDate', '结束日期', 'calendar', { hidden: true }),
      ...bookkeeping({ up_time: editable }),
    ],
    listMode: [
      slot('主图', '图片', 'images'),
      slot('主题', '员工', 'supplier'),
      slot('图标', '已用'),
      slot('分类', '类别', 'type'),
      labelledSlot('其它', '名称', 'names'),
      labelledSlot('其它', '流水号', 'serialNumber'),
      labelledSlot('其它', '实额', 'dueAmount'),
      labelledSlot('其它', '更新时间', 'up_time'),
    ],
  },
} satisfies TableData
