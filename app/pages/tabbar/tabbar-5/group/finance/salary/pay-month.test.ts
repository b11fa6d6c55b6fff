/*
 * Checks the name and the month that a new pay run begins with.
 */
import { expect, test } from 'vitest'
import { chinaTime } from '#model/clock.ts'
import { lastMonth } from './pay-month.calc.ts'

// In January, `month - 1` is 0, which has to come out as December of the year before.
test.each([
  ['the month before', chinaTime(2026, 5, 31, 23, 59), '2026-4月工资', chinaTime(2026, 4)],
  ['December, if the user makes it in January', chinaTime(2027, 1, 1), '2026-12月工资', chinaTime(2026, 12)],
])('a new pay run is for %s', (_, time, names, salaryDate) => {
  expect(lastMonth(time, '工资')).toEqual({ names, salaryDate })
})
