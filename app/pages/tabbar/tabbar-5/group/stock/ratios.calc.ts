/** What the holders of a company have put in and got out together, as far as the sheet and the back end know it. */
import { sum } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'

/** Positions of the columns in the sheet. */
export interface Amounts {
  _id: number
  fund_number: number
  dividend_number: number
}

/**
 * Each holding counts once: what stands in the sheet as it stands there, the others as they are stored. Resolves the
 * sums of investments and dividends.
 */
export function totals(holdings: Doc[], sheet: unknown[][], edited: unknown[], at: Amounts): [number, number] {
  const shown = new Set(sheet.map((row) => row[at._id]))
  const others = holdings.filter(({ _id }) => !shown.has(_id))
  // a new row is one once it has a name, or is being filled in
  const rows = sheet.filter((row) => row[at._id] || row[0] || row === edited)
  const total = (field: 'fund_number' | 'dividend_number') =>
    sum(...others.map((one) => one[field]), ...rows.map((row) => row[at[field]]))
  return [total('fund_number'), total('dividend_number')]
}
