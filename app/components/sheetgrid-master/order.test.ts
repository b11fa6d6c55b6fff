/*
 * Runs `inOrder` on mixed values for several column types, in both directions. Each case gives the
 * values and their wanted ascending order; the descending order is its reverse, apart from the
 * empty values.
 */
import { expect, test } from 'vitest'
import type { Column } from '#model/table.ts'
import { inOrder } from './order.ts'

const column = (type: string, more: Partial<Column> = {}): Column => ({ id: 'field', title: 'Field', type, ...more })
const sexes = {
  items: [
    { name: '男', _id: 1 },
    { name: '女', _id: 0 },
  ],
}

// In the last case 男 sorts before 女 by sound, so `'1'` precedes 0, although the numbers alone
// would give the opposite.
test.each([
  ['numbers', column('number'), ['2.5', 2.25, '-5', 2.6, -10], [-10, '-5', 2.25, '2.5', 2.6]],
  [
    'numbers that are stored as texts',
    column('text'),
    ['10', '9', '2.5', '2.25', '一'],
    ['2.25', '2.5', '9', '10', '一'],
  ],
  ['numbers within names', column('text'), ['客户10', '客户9', '阿云'], ['阿云', '客户9', '客户10']],
  [
    'times, also one that is stored as a text',
    column('calendar'),
    [1700000300000, '2023-11-16', 1700000200000],
    [1700000200000, 1700000300000, '2023-11-16'],
  ],
  ['choices by their names', column('radioGroup', sexes), [0, '1'], ['1', 0]],
])('the menu of a column sorts %s', (_name, one, given, wanted) => {
  // Both kinds of empty value must stay at the end, even when the rest is reversed.
  const values = [...given, '', undefined]
  const order = (descending: boolean) => inOrder(values, one, (value) => value, descending)
  expect(order(false)).toEqual([...wanted, '', undefined])
  expect(order(true)).toEqual([...wanted.toReversed(), '', undefined])
})
