import { expect, test } from 'vitest'
import { difference, fixed, money, plain, product, quotient, round, sum, toNumber } from './amount.ts'
import { amountsOf } from './record-amounts.ts'

test.each([
  ['decimals add up as on paper', sum(10.1, '20.2'), 30.3],
  ['so do very many', sum(...Array(1000).fill(0.1)), 100],
  ['what is no number counts as 0', sum(1, '', null, undefined, 'abc', 'NaN', Infinity, {}, [5], '2.50'), 3.5],
  ['money keeps four decimals', money(0.00005, 1), 1.0001],
  ['less more than there is', difference('0.1', 0.3), -0.2],
  ['a half goes away from zero', round(12.25, 1), 12.3],
  ['also below zero', round(-12.25, 1), -12.3],
  ['also where the binary form is a little less', round(1.005, 2), 1.01],
  ['also in a product', product(0.15, 3, 1), 0.5],
  ['nothing is left of very little, not even a sign', Object.is(round(-0.04, 1), 0), true],
  ['a quotient', quotient(30, 5, 4), 6],
  ['a quotient that never ends', quotient(-2, 3, 4), -0.6667],
  ['a quotient of decimals', quotient('0.3', 0.1, 4), 3],
  ['nothing divides by zero', quotient(1, '0.00', 4), NaN],
  ['a balance is a text', fixed(sum('', 12.25), 1), '12.3'],
  ['with its decimals', fixed(5, 4), '5.0000'],
  ['below one', fixed('-.5', 2), '-0.50'],
  [
    'the shortest text',
    [1e-7, 1e21, '0012', '5.0000', '10.50', 100].map(plain).join(),
    '0.0000001,1000000000000000000000,12,5,10.5,100',
  ],
  ['exponents', toNumber(' 1e3 '), 1000],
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
    'and is left alone otherwise',
    { buyPrice: 10, unitPrice: 3 },
    { columns: ['buyPrice', 'unitPrice'], changed: 'name' },
    {},
  ],
  ['a line', { quantity: '3', unitPrice: 2.25 }, { columns: line }, { amount: 6.8 }],
  [
    'a line that settles cents',
    { quantity: '1', unitPrice: '180.79', amount: 180.79 },
    { columns: line },
    { amount: 180.79 },
  ],
  [
    'and one whose price was changed since',
    { quantity: '1', unitPrice: '180.77', amount: 180.79 },
    { columns: line },
    { amount: 180.8 },
  ],
  [
    'what a customer pays of a debt, typed as the amount',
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
    'lines without drift',
    { detail: [{ amount: 10.1 }, { amount: '20.2' }] },
    voucher,
    { amount: 30.3, dueAmount: 30.3 },
  ],
  ['no lines left', { detail: [], amount: 7 }, voucher, { amount: 0, dueAmount: 0 }],
  ['no lines at all', { detail: '', amount: 7, discount: 1 }, voucher, { dueAmount: 6 }],
])('amounts: %s', (_, record, rules, expected) => {
  expect(amountsOf(record, rules)).toEqual(expected)
})
