import { expect, test } from 'vitest'
import { difference, fixed, money, plain, product, quotient, round, sum, toNumber } from './amount.ts'
import { amountsOf } from './record-amounts.ts'

test.each([
  ['decimals add up as on paper', sum(10.1, '20.2'), 30.3],
  ['a thousand times 0.1 is exactly 100', sum(...Array(1000).fill(0.1)), 100],
  ['texts that are no numbers count as 0', sum(1, '', null, undefined, 'abc', 'NaN', Infinity, {}, [5], '2.50'), 3.5],
  ['money keeps four decimals', money(0.00005, 1), 1.0001],
  ['a difference can be below zero', difference('0.1', 0.3), -0.2],
  ['a half is rounded up', round(12.25, 1), 12.3],
  ['a half below zero is rounded down', round(-12.25, 1), -12.3],
  ['a half is rounded up though its binary fraction is a little less', round(1.005, 2), 1.01],
  ['a half in a product is rounded up', product(0.15, 3, 1), 0.5],
  ['a rounded zero has no sign', Object.is(round(-0.04, 1), 0), true],
  ['a quotient', quotient(30, 5, 4), 6],
  ['a quotient is rounded to its last place', quotient(-2, 3, 4), -0.6667],
  ['a quotient of decimals', quotient('0.3', 0.1, 4), 3],
  ['a division by zero has no result', quotient(1, '0.00', 4), NaN],
  ['a balance is a text with one decimal', fixed(sum('', 12.25), 1), '12.3'],
  ['a text can keep zeros after the point', fixed(5, 4), '5.0000'],
  ['a text gets a zero in front of the point', fixed('-.5', 2), '-0.50'],
  [
    'the shortest text has no zeros at its ends, and no exponent',
    [1e-7, 1e21, '0012', '5.0000', '10.50', 100].map(plain).join(),
    '0.0000001,1000000000000000000000,12,5,10.5,100',
  ],
  ['a number can be typed with an exponent', toNumber(' 1e3 '), 1000],
])('%s', (_, result, expected) => {
  expect(result).toBe(expected)
})

const line = ['quantity', 'unitPrice', 'amount']
const converted = [...line, 'conQuantity', 'conUnitPrice']
const voucher = { columns: ['amount', 'discount', 'dueAmount'], lineColumns: line }

test.each([
  [
    'the price of sale follows the price of purchase',
    { buyPrice: 10, unitPrice: 3 },
    { columns: ['buyPrice', 'unitPrice'], changed: 'buyPrice' },
    { unitPrice: 15 },
  ],
  [
    'the price of sale stays when another field changes',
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
    'a line that came with the exact amount keeps its cents',
    { quantity: '1', unitPrice: '180.79', amount: 180.79 },
    { columns: line },
    { amount: 180.79 },
  ],
  [
    'a line loses its cents when the price changes',
    { quantity: '1', unitPrice: '180.77', amount: 180.79 },
    { columns: line },
    { amount: 180.8 },
  ],
  [
    'a user types as the amount what a customer pays of a debt',
    { quantity: '1', unitPrice: '128.1', amount: '100', productId: { dueAmount: 128.1 } },
    { columns: line, changed: 'amount' },
    { unitPrice: '100' },
  ],
  [
    'a line with a price of its own',
    { quantity: 3, unitPrice: 2.5, price: 4 },
    { columns: [...line, 'price'] },
    { amount: 12 },
  ],
  [
    'a line in a second unit',
    { quantity: 9, unitPrice: 9, conQuantity: 2, conUnitPrice: '1.23456' },
    { columns: converted },
    { amount: 2.4691 },
  ],
  [
    'a second unit without its price',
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
  expect(amountsOf(record, rules)).toEqual(expected)
})
