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
 * Each holding counts once: the stored ones as stored, the row in edit and rows that were never saved as typed.
 * Resolves the sums of investments and dividends.
 */
export function totals(holdings: Doc[], sheet: unknown[][], edited: unknown[], at: Amounts): [number, number] {
  const others = holdings.filter((one) => one._id !== edited[at._id])
  const typed = [edited, ...sheet.filter((row) => row !== edited && !row[at._id] && row[0])]
  const total = (field: 'fund_number' | 'dividend_number') =>
    sum(...others.map((one) => one[field]), ...typed.map((row) => row[at[field]]))
  return [total('fund_number'), total('dividend_number')]
}
