/*
 * Checks which fields are calculated from a record, and how they are rounded. The column lists and
 * the changed field select a branch of `amountsOf`, from a single line up to a voucher's totals.
 * Each case compares the whole result, so a field that should have stayed untouched makes it fail.
 */
import { expect, test } from 'vitest'
import { amountsOf } from './record-amounts.ts'

const line = ['quantity', 'unitPrice', 'amount']
/**
 * The second unit is chosen by the record's own `conQuantity` and `conUnitPrice`, both of which
 * must differ from 0; of the columns, `amount` is enough.
 */
const converted = [...line, 'conQuantity', 'conUnitPrice']
/**
 * With no `quantity` or `unitPrice` among its columns, a voucher reaches the totals. `amount` in
 * `lineColumns` lets its lines be summed.
 */
const voucher = { columns: ['amount', 'discount', 'dueAmount'], lineColumns: line }

// Rounding depends on the stored amount: 1 × 180.79 equals it and stays, while 1 × 180.77 differs
// from 180.79 and becomes 180.8. An empty list of lines sums to 0, but a `detail` that is no list
// leaves the amount of 7 alone, so 7 - 1 gives 6 due.
test.each([
  [
    'the sale price becomes one and a half times a new purchase price',
    { buyPrice: 10, unitPrice: 3 },
    { columns: ['buyPrice', 'unitPrice'], changed: 'buyPrice' },
    { unitPrice: 15 },
  ],
  [
    'the sale price stays when another field changes',
    { buyPrice: 10, unitPrice: 3 },
    { columns: ['buyPrice', 'unitPrice'], changed: 'name' },
    {},
  ],
  [
    'the amount of a line is rounded to one decimal',
    { quantity: '3', unitPrice: 2.25 },
    { columns: line },
    { amount: 6.8 },
  ],
  [
    'an amount that is exactly quantity times price keeps its cents',
    { quantity: '1', unitPrice: '180.79', amount: 180.79 },
    { columns: line },
    { amount: 180.79 },
  ],
  [
    'after the price has changed, the amount is rounded',
    { quantity: '1', unitPrice: '180.77', amount: 180.79 },
    { columns: line },
    { amount: 180.8 },
  ],
  [
    'when a user types how much of a debt a customer pays, the price follows the amount',
    { quantity: '1', unitPrice: '128.1', amount: '100', productId: { dueAmount: 128.1 } },
    { columns: line, changed: 'amount' },
    { unitPrice: '100' },
  ],
  [
    'a line with a field `price` counts by that, not by `unitPrice`',
    { quantity: 3, unitPrice: 2.5, price: 4 },
    { columns: [...line, 'price'] },
    { amount: 12 },
  ],
  [
    'the amount of a line in a second unit is rounded to four decimals',
    { quantity: 9, unitPrice: 9, conQuantity: 2, conUnitPrice: '1.23456' },
    { columns: converted },
    { amount: 2.4691 },
  ],
  [
    'a line whose second unit has no price counts by the first unit',
    { quantity: 2, unitPrice: 3, conQuantity: 2, conUnitPrice: 0 },
    { columns: converted },
    { amount: 6 },
  ],
  [
    'lines of zero or less do not count',
    { detail: [10, -5, '', 2.5].map((amount) => ({ amount })), discount: 2.5 },
    voucher,
    { amount: 12.5, dueAmount: 10 },
  ],
  [
    'the sum of lines is exact',
    { detail: [{ amount: 10.1 }, { amount: '20.2' }] },
    voucher,
    { amount: 30.3, dueAmount: 30.3 },
  ],
  ['a voucher whose lines were all deleted', { detail: [], amount: 7 }, voucher, { amount: 0, dueAmount: 0 }],
  ['a voucher that never had lines', { detail: '', amount: 7, discount: 1 }, voucher, { dueAmount: 6 }],
])('amounts: %s', (_, record, rules, expected) => {
  // Types count as well: the price taken from a typed amount stays the text '100'.
  expect(amountsOf(record, rules)).toEqual(expected)
})
