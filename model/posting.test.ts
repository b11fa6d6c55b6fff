/*
 * Checks how a voucher's change moves a stock or a partner's balance, and which message refuses a
 * voucher that can't be saved. The stock and balance tables feed one change at a time to the pure
 * functions. The voucher cases share the columns and lines declared between them, and each case
 * spreads `line` and overrides just what it tests.
 */
import { expect, test } from 'vitest'
import { movedBalance, movedStock, refusalOf } from './posting.ts'

// An empty or undefined level counts as 0, so '' minus 3 gives -3. Words give undefined, not a
// number.
test.each([
  [5, 10, '+', 15],
  [15, 10, '-', 5],
  ['', 3, '-', -3],
  [undefined, '4000.0000', '+', 4000],
  ['7', -2.5, '-', 9.5],
  [0.1, 0.2, '+', 0.3],
  ['很多', 3, '+', undefined],
] as const)('a stock of %j and a change of %j with %s: %j', (level, change, sign, expected) => {
  // `toBe` allows no rounding error: 0.1 plus 0.2 must be 0.3, not 0.30000000000000004.
  expect(movedStock(level, change, sign)).toBe(expected)
})

// The texts 'NaN' and 'undefined' count as 0 here, while other words give undefined. Halves round
// away from zero: -12.25 becomes '-12.3'.
test.each([
  [0, 12.25, '+', '12.3'],
  ['NaN', 12.25, '-', '-12.3'],
  ['undefined', 1, '+', '1.0'],
  ['', 1, '+', '1.0'],
  ['100.5', 100, '-', '0.5'],
  ['欠款', 1, '+', undefined],
] as const)('a balance of %j and a change of %j with %s: %j', (balance, change, sign, expected) => {
  expect(movedBalance(balance, change, sign)).toBe(expected)
})

/**
 * The first column names the partner: its `id` leads to `supplier_fid`, its `title` goes into the
 * message.
 */
const columns = [{ id: 'supplier', title: '供应商', type: 'selSupplier' }]
const lineColumns = [{ id: 'quantity', title: '数量', type: 'number' }]
const line = { productId: { name: '纸' }, unit: '张', unitPrice: 2 }
/**
 * Without a `productId` record, this line ends the check of units and prices, but not that of
 * quantities.
 */
const free = { name: '运费' }

// The order of checks shows in the first case: the unit is empty too, yet the missing supplier is
// reported.
test.each([
  ['the supplier is missing', { detail: [{ ...line, unit: '' }] }, '操作终止，供应商不存在'],
  ['the voucher is complete', { supplier_fid: 'a', detail: [line, line] }, undefined],
  [
    'the price is the number 0, which the form has put in',
    { supplier_fid: 'a', detail: [line, { ...line, unitPrice: 0 }] },
    '操作被取消，第2项内容不完整',
  ],
  [
    'the price is a word',
    { supplier_fid: 'a', detail: [{ ...line, unitPrice: '面议' }] },
    '操作被取消，第1项内容不完整',
  ],
  [
    'the price is the text 0, which the user has typed',
    { supplier_fid: 'a', detail: [{ ...line, unitPrice: '0' }] },
    undefined,
  ],
  // a line moves no stock if a line without goods stands above it
  [
    'the first line names no goods, and the second has no unit',
    { supplier_fid: 'a', detail: [free, { ...line, unit: '' }] },
    undefined,
  ],
  [
    'a quantity is too large to reckon with',
    { supplier_fid: 'a', detail: [line, free, { ...line, quantity: '1e99' }] },
    '操作被取消，第3项数值超限，最大值:不能超过1千万亿',
  ],
  ['the voucher has no lines', { supplier_fid: 'a', detail: '' }, undefined],
])('saving a voucher: %s', (_, record, expected) => {
  expect(refusalOf(record, { columns, lineColumns })).toBe(expected)
})

test('a user who gives goods away reads how to enter that', () => {
  const detail = [{ ...line, unitPrice: 0 }]
  // `conUnit` marks the lines as goods, which adds the hint about gifts to the refusal.
  const goods = [...lineColumns, { id: 'conUnit', title: '出库单位', type: 'autocomplete' }]
  expect(refusalOf({ supplier_fid: 'a', detail }, { columns, lineColumns: goods })).toBe(
    '操作被取消，第1项内容不完整。赠送的商品请照填单价，再用优惠额减去',
  )
})

test('a wage scheme needs no customer or supplier, and the lines of a pay run need no unit and no price', () => {
  expect(refusalOf({}, { columns, lineColumns, withoutPartner: true })).toBeUndefined()
  // Without a `quantity` column the lines are not checked at all.
  expect(refusalOf({ supplier_fid: 'a', detail: [{ productId: {} }] }, { columns, lineColumns: [] })).toBeUndefined()
})
