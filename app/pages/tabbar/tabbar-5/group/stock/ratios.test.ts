/*
 * Checks that sheet rows take precedence over stored amounts, and when a row without an id counts.
 */
import { expect, test } from 'vitest'
import { totals } from './ratios.calc.ts'

const at = { _id: 3, fund_number: 1, dividend_number: 2 }
const a = ['甲', 100, '', 'a']
const b = ['乙', 300, 50, 'b']
const holdings = [
  { _id: 'a', fund_number: 100, dividend_number: 0 },
  { _id: 'b', fund_number: '300', dividend_number: 50 },
]

test('totals add up the amounts in the sheet, and the stored amounts of shareholders who have no row there', () => {
  const edited = ['甲', '200', '', 'a']
  // The typed "200" replaces the stored 100 of 甲, and 乙 adds the stored "300": 500. The empty
  // dividend counts as 0.
  expect(totals(holdings, [edited], edited, at)).toEqual([500, 50])
  // with two edited rows, the share of each is reckoned from the same total
  const other = ['乙', 600, 9, 'b']
  expect(totals(holdings, [edited, other], edited, at)).toEqual(totals(holdings, [edited, other], other, at))
  expect(totals(holdings, [edited, other], other, at)).toEqual([800, 9])

  const added = ['丙', 100.1, 0.2, '']
  expect(totals(holdings, [a, b, added], added, at)).toEqual([500.1, 50.2])
  const nameless = ['', 7, 7, '']
  // Without id and name, the row with 7 is ignored until it is the edited one. Then 500.1 becomes
  // 507.1.
  expect(totals(holdings, [a, b, nameless, added], added, at)).toEqual([500.1, 50.2])
  expect(totals(holdings, [a, b, nameless, added], nameless, at)).toEqual([507.1, 57.2])
})
