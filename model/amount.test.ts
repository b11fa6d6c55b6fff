/*
 * Checks the decimal arithmetic by a table in which each row holds a title, a computed result and
 * the expected value. The results are computed while the table is built, so a function that throws
 * there stops the whole file and not just its own row.
 */
import { expect, test } from 'vitest'
import { difference, fixed, money, plain, product, quotient, round, sum, toNumber } from './amount.ts'

// For example, -2 / 3 to four places divides -20000 by 3, which rounds to -6667 units, or -0.6667.
test.each([
  ['decimals add up as on paper', sum(10.1, '20.2'), 30.3],
  ['a thousand times 0.1 is exactly 100', sum(...Array(1000).fill(0.1)), 100],
  ['values that are no numbers count as 0', sum(1, '', null, undefined, 'abc', 'NaN', Infinity, {}, [5], '2.50'), 3.5],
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
  ['a text with one decimal', fixed(sum('', 12.25), 1), '12.3'],
  ['a text can keep zeros after the point', fixed(5, 4), '5.0000'],
  ['a text gets a zero in front of the point', fixed('-.5', 2), '-0.50'],
  [
    'the shortest text has no needless zeros, and no exponent',
    [1e-7, 1e21, '0012', '5.0000', '10.50', 100].map(plain).join(),
    '0.0000001,1000000000000000000000,12,5,10.5,100',
  ],
  ['a number can be typed with an exponent', toNumber(' 1e3 '), 1000],
])('%s', (_, result, expected) => {
  // `toBe` compares as `Object.is` does, so the NaN of a division by zero matches, and -0 would
  // not pass for 0.
  expect(result).toBe(expected)
})
