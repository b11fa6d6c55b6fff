/** Receipts and payments differ in titles, and in what they settle. Their lines share a table named after receipts. */
import {
  bookkeeping,
  checks,
  choices,
  col,
  numberInText,
  hiddenAndLocked,
  labelledSlot,
  locked,
  editable,
  sheet,
  slot,
} from './columns.ts'
import type { CardSlot, TableData } from '#model/table.ts'

/**
 * What differs between receipts and payments. `tbname` and `settles` name tables, while the other
 * members are texts that users read; `category` is also stored in records as a value.
 */
interface MoneyWords {
  tbname: string
  displayName: string
  /**
   * Title of the column `supplier`, which refers to T_groupBook for receipts and payments alike.
   */
  counterparty: string
  /**
   * Default and first choice of the column `source`. Users neither see nor edit that column in the
   * form, so a new record starts with this text.
   */
  category: string
  /**
   * Title of the column `type`, on the sheet and on the card.
   */
  kind: string
  orderNumber: string
  /**
   * Title of `dueAmount`. The sheet and the card both take it from here, so they can't differ.
   */
  amountPaid: string
  /**
   * Becomes the `cardTbname` of the column `detail`, which starts as an empty list.
   */
  settles: string
}

/**
 * Spreads such as `hiddenAndLocked` stand first in the settings, so that a key written after them
 * wins. The slots of `listMode` find their values by column id: whoever renames an id in `columns`
 * must rename it there too.
 */
export const moneyTable = (words: MoneyWords) =>
  ({
    tbname: words.tbname,
    findType: 'NoEnd', // no code reads this, but don't delete it
    movesCash: true,
    tb_options: {
      tbname: words.displayName,
      ...sheet(),
      columns: [
        col('supplier', words.counterparty, 'selSupplier', {
          selTbname: 'T_groupBook',
          funs: [checks.isNotEmpty()],
        }),
        col('source', '类目', 'autocomplete', {
          ...hiddenAndLocked,
          defaultVal: words.category,
          source: [words.category, '', '', ''],
        }),
        col('type', words.kind, 'autocomplete', {
          defaultVal: '加工款',
          source: ['加工款', '货款', '自定义'],
          funs: [checks.isNotEmpty()],
        }),
        col('serialNumber', '流水号', 'text', {
          ...locked,
          funs: [checks.fills('formCodeNumber', { ind: 3 }), checks.isNotEmpty()],
        }),
        col('names', '系列名称', 'text', { funs: [checks.isNotEmpty()] }),
        col('orderNums', words.orderNumber, 'text', hiddenAndLocked),
        col('detail', '明细', 'cardArray', { defaultVal: [], cardTbname: words.settles }),
        col('amount', '金额', 'number', { ...locked, defaultVal: 0 }),
        col('discount', '优惠额', 'number', { defaultVal: 0 }),
        col('dueAmount', words.amountPaid, 'number', { ...locked, defaultVal: 0 }),
        col('startDate', '开始日期', 'calendar', { hidden: true }),
        col('endDate', '结束日期', 'calendar', { hidden: true }),
        ...bookkeeping({ remark: editable, up_time: editable }),
      ],
      listMode: [
        slot('主图', '图片', 'images'),
        slot('主题', '付款方:', 'supplier'),
        slot('图标', '已用'),
        slot('分类', words.kind, 'type'),
        labelledSlot('其它', '类目', 'source'),
        slot('其它', '流水号', 'serialNumber'),
        labelledSlot('其它', '系列名称', 'names'),
        labelledSlot('其它', words.amountPaid, 'dueAmount'),
        labelledSlot('其它', '更新时间', 'up_time'),
      ],
    },
  }) satisfies TableData

/**
 * `price` changes only the label: the value still comes from `unitPrice`. `moneyLines` passes 价格,
 * the title that its own column has, and the other ids here must match its columns in the same
 * way.
 */
export const settledLineSlots = (price: string): CardSlot[] => [
  slot('主图', '图片', 'images'),
  slot('主题', '引用ID', 'productId'),
  slot('图标', '已用', 'used'),
  slot('分类'),
  labelledSlot('其它', '小类', 'unitpriceoption'),
  labelledSlot('其它', '摘要', 'name'),
  labelledSlot('其它', '属性', 'size'),
  labelledSlot('其它', '数量', 'quantity'),
  labelledSlot('其它', price, 'unitPrice'),
  labelledSlot('其它', '单位', 'unit'),
  labelledSlot('其它', '金额', 'amount'),
]

/**
 * Lines of a receipt ("+") or payment ("-"). Unless the receipt or payment has the type 自定义, each line refers to a
 * record in the table `settles`.
 */
export const moneyLines = (symbols: '+' | '-', settles: string) =>
  ({
    symbols,
    symboColname: ['unitPrice', 'buyPrice'], // no code reads this, but don't delete it
    tbname: 'T_inMoneyDetail',
    tb_options: {
      tbname: '收款明细',
      ...sheet(),
      columns: [
        col('productId', '引用ID', 'cardObj', { cardTbname: settles }),
        col('unitpriceoption', '小类', 'radioGroup', {
          defaultVal: '0',
          items: choices({ 加工款: '0', 货款: '1' }),
        }),
        col('name', '摘要', 'autocomplete', { source: [] }),
        col('size', '属性', 'autocomplete', { source: [] }),
        col('quantity', '数量', 'number', { defaultVal: '1', refills: true, funs: [checks.isNotEmpty()] }),
        col('unitPrice', '价格', 'text', { ...numberInText, funs: [checks.isNotEmpty()] }),
        col('unit', '单位', 'autocomplete', {
          defaultVal: '笔',
          refills: true,
          source: [],
          funs: [checks.isNotEmpty()],
        }),
        col('amount', '金额', 'number', { defaultVal: 0 }),
        ...bookkeeping(),
      ],
      listMode: settledLineSlots('价格'),
    },
  }) satisfies TableData
