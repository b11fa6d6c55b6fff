import { expect, test } from 'vitest'
import { payable, proRata } from './pay-line.calc.ts'

test.each([
  ['half a month', 15, { minimum: 1000, lead: 1500 }],
  ['no more than a month', 31, { minimum: 2000, lead: 3000 }],
  ['nothing entered yet', '', { minimum: 0, lead: 0 }],
])('fixed pay goes by the days worked: %s', (_, bubbDays, expected) => {
  expect(proRata({ bubbDays }, { salary: 3000, minSalary: '2000' })).toEqual(expected)
})

const line = { minimum: 1000, lead: 1500, count: '800' }

test.each([
  ['earned above the minimum', line, 2300],
  ['a benefit and an advance', { ...line, boon: 100, lend: -500 }, 1900],
  ['the minimum, which an allowance only helps to reach', { ...line, minimum: 3000, subsidy: 200 }, 3000],
  ['a benefit on top of the minimum', { ...line, minimum: 3000, boon: 50.1, lastSurplus: 0.2 }, 3050.3],
  ['more taken in advance than earned', { lend: -300 }, -300],
])('payable: %s', (_, values, expected) => {
  expect(payable(values)).toBe(expected)
})
