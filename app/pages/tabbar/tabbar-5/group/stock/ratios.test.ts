import { expect, test } from 'vitest'
import { totals } from './ratios.calc.ts'

const at = { _id: 3, fund_number: 1, dividend_number: 2 }
const a = ['甲', 100, '', 'a']
const b = ['乙', 300, 50, 'b']
const holdings = [
  { _id: 'a', fund_number: 100, dividend_number: 0 },
  { _id: 'b', fund_number: '300', dividend_number: 50 },
]

test('the row in edit counts as typed, stored ones as stored, unsaved ones once they have a name', () => {
  const edited = ['甲', '200', '', 'a']
  expect(totals(holdings, [edited, b], edited, at)).toEqual([500, 50])
  // typed, but not saved: another record's amounts are still the stored ones
  expect(totals(holdings, [edited, ['乙', 9, 9, 'b']], edited, at)).toEqual([500, 50])

  const added = ['丙', 100.1, 0.2, '']
  expect(totals(holdings, [a, b, added], added, at)).toEqual([500.1, 50.2])
  expect(totals(holdings, [a, b, ['', 7, 7, ''], added], added, at)).toEqual([500.1, 50.2])
  const nameless = ['', 7, 7, '']
  expect(totals(holdings, [a, b, nameless, added], nameless, at)).toEqual([507.1, 57.2])
})
