/** Receipts and payments for deliveries; the staff's claims and loans; requests that wait for approval. */
import { placeOf } from '#app/tables.ts'
import type { Books } from '../books.ts'
import { rows, sheet, voucher } from '../sheet.ts'
import { ago } from '../time.ts'

const GOODS = { type: '货款' }
const FOR_GOODS = '1'
/**
 * Each name is the key of a voucher that leaves a debt, such as a delivery in trade.ts, so that
 * voucher must be in the books first. The lines carry no price: lineOf fills in the voucher's
 * dueAmount, so for '手账' the discount of 40 is already off.
 */
const settledDebts = (...vouchers: string[]) =>
  rows('productId unitpriceoption', ...vouchers.map((one) => [one, FOR_GOODS]))
const expenses = (...lines: unknown[][]) => rows('name size quantity unitPrice unit remark', ...lines)

const PENDING = '0'
const APPROVED = '1'
const PAID = '2'

/**
 * Every receipt is dated after the deliveries it settles. The last one pays two debts in two
 * lines, and sums takes the 50 off their total, not off each line.
 */
const receipts = [
  voucher('', '小山茶铺', '春茶礼盒', ago(40, '10:30'), settledDebts('茶盒'), GOODS),
  voucher('', '木棉文具', '手账首批', ago(38, '15:10'), settledDebts('手账'), GOODS),
  voucher('', '海盐书店', '手提袋', ago(26, '16:00'), settledDebts('书袋'), GOODS),
  voucher('', '云朵烘焙', '两批蛋糕盒', ago(24, '11:20'), settledDebts('蛋糕盒一', '蛋糕盒二'), {
    ...GOODS,
    discount: 50,
  }),
]

const payments = [
  voucher('', '蓝桥油墨', '油墨款', ago(46, '9:30'), settledDebts('油墨一'), GOODS),
  voucher('', '松针纸业', '纸款', ago(31, '10:00'), settledDebts('卡纸一'), GOODS),
  voucher('', '松针纸业', '牛皮纸款', ago(12, '10:15'), settledDebts('牛皮纸'), GOODS),
]

/**
 * The key '用品' is how requests finds the second claim again. Its lines come to 36 × 2.5 + 10 × 6.8
 * = 158.
 */
const claims = [
  voucher('车费', '孟冬至', '送样车费', ago(6, '18:20'), expenses(['打车', '往返', 2, 38, '次', '木棉文具送样']), {
    startDate: ago(6, '18:20'),
    audit: APPROVED,
  }),
  voucher(
    '用品',
    '秦谷雨',
    '仓库用品',
    ago(3, '12:10'),
    expenses(['胶带', '60mm', 36, 2.5, '卷'], ['标签', '100*70', 10, 6.8, '卷']),
    {
      startDate: ago(3, '12:10'),
      audit: PENDING,
    },
  ),
]

/** A request for approval goes to the worker's superior and to the company's founder. */
const request = (books: Books, tbname: string, name: string, boss: string, register_date: number) => ({
  productId: books.get(tbname, name)._id,
  tbname,
  type: placeOf(tbname)!.data.tb_options!.tbname,
  boss_ids: [books.get('T_staff', boss)._id, books.owner.user._id],
  register_date,
})

export const money = () => [
  { tbname: 'T_inMoney', rows: receipts },
  { tbname: 'T_outMoney', rows: payments },
  { tbname: 'T_declareMoney', rows: claims },
  sheet(
    'T_lendMoney',
    'supplier type cause amount ChineseNum startDate audit register_date',
    ['罗惊蛰', '预支工资', '交房租', 1000, '壹仟元整', ago(20, '12:30'), PAID, ago(20, '12:30')],
    ['沈秋分', '预支工资', '探亲路费', 600, '陆佰元整', ago(1, '12:25'), PENDING, ago(1, '12:25')],
  ),
]

/**
 * Needs the claims, the leave and the loans in the books already, since request reads their ids
 * and books.get throws if one is missing. The three items are the ones still pending, and each
 * date repeats that of its item.
 */
export const requests = (books: Books) => [
  {
    tbname: 'T_audit',
    rows: [
      request(books, 'T_declareMoney', '用品', '林小满', ago(3, '12:10')),
      request(books, 'T_holiday', '沈秋分', '林小满', ago(1, '12:20')),
      request(books, 'T_lendMoney', '沈秋分', '林小满', ago(1, '12:25')),
    ],
  },
]
