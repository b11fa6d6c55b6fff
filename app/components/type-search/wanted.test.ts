/*
 * Checks which search fields a set of card slots gives, and which filter comes from their bounds.
 * Some tests set the clock to a fixed time in China, so that their expected dates do not depend on
 * the day of the run.
 */
import { afterEach, expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import { col, slot } from '#app/words/columns.ts'
import { filterOf, wantedAtFirst } from './wanted.ts'

const columns = [
  col('images', '图片', 'image'),
  col('name', '名称', 'text'),
  col('price', '价格', 'number'),
  col('size', '长度', 'digit'),
  col('made', '日期', 'calendar'),
]
const slots = ['images', 'name', '', 'name', 'price', 'size', 'made', 'gone'].map((id) => slot('其它', id, id))

// Runs after a failed test too, so a time set in one test does not reach the next.
afterEach(() => turnClock())

test('a form starts with the last three months, any positive number, and empty texts', () => {
  turnClock(chinaTime(2026, 3, 9, 14))
  const wanted = wantedAtFirst(slots, columns)
  expect(wanted.map((one) => one.colname)).toEqual(['images', 'name', 'price', 'size', 'made'])
  expect(filterOf(wanted, columns)).toEqual({
    price: { $gte: 1, $lte: 1_000_000 },
    made: { $gte: chinaTime(2025, 12, 9), $lte: chinaTime(2026, 3, 9, 23, 59, 59) },
  })
})

test('a day that the month lacks is its last', () => {
  turnClock(chinaTime(2026, 5, 31, 1))
  expect(wantedAtFirst(slots, columns).at(-1)!.val).toBe(chinaTime(2026, 2, 28))
})

test.each([
  ['name', 'ab', '', { $regex: 'ab', $options: '$i' }],
  ['size', '', 5, { $lte: 5 }],
  ['size', 2, '', { $gte: 2 }],
  ['size', '2', 'x', { $gte: 2 }],
])('%s from %j to %j', (colname, val, val1, condition) => {
  // filterOf finds the column's type by `ind` and not by `colname`, so the index must point into
  // the same `columns` array. With -1 it would throw.
  const wanted = [{ ...slot('其它', '', colname), ind: columns.findIndex(({ id }) => id === colname), val, val1 }]
  expect(filterOf(wanted, columns)).toEqual({ [colname]: condition })
})
