import { expect, test } from 'vitest'
import { jobNumberOf, asStored } from './numbers.ts'

test.each([
  ['0012', 12, true],
  ['A12', 'A12', true],
  ['A12', 'A012', false],
  ['1E3', '1000', false],
])('the job numbers %j and %j are the same one: %j', (one, other, areSame) => {
  expect(jobNumberOf({ jobNum: one }) === jobNumberOf({ jobNum: other })).toBe(areSame)
})

test('in a column that ignores leading zeros, 0101 is looked for as the number 101', () => {
  expect(['0101', 'A01', ''].map((value) => asStored({ ignoresZeros: true }, value))).toEqual([101, 'A01', ''])
  expect(asStored({}, '0101')).toBe('0101')
})
