/** Each shareholder's part of the total. All parts change when one shareholder pays money in or takes it out. */
import { fixed, isNumeric, quotient, sum } from './amount.ts'
import type { Doc } from './request.ts'

/** A fraction with four decimals. Empty if a user has typed words in place of the amount. */
export function part(value: unknown, total: number) {
  if (value !== '' && !isNumeric(value)) return ''
  return fixed(total ? quotient(value, total, 4) : 0, 4)
}

const PARTS = { investment_ratio: 'fund_number', dividend_ratio: 'dividend_number' }

export function changedParts(holdings: Doc[]): Doc[] {
  const reckonings = Object.entries(PARTS).map(([ratio, amount]) => {
    const total = sum(...holdings.map((one) => one[amount]))
    return (one: Doc) => [ratio, part(one[amount] ?? '', total)] as const
  })
  return holdings.flatMap((one) => {
    const changes = reckonings.map((reckon) => reckon(one)).filter(([ratio, value]) => one[ratio] !== value)
    return changes.length ? [{ _id: one._id, ...Object.fromEntries(changes) }] : []
  })
}
