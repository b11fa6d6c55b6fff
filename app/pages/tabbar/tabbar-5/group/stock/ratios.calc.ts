/** Sums what all shareholders have paid in and got out, so that their sheet can show the share of each. */
import { sum } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'

export interface ColumnPlaces {
  _id: number
  fund_number: number
  dividend_number: number
}

const NAME = 0

/** Adds up the amounts in the sheet, and the stored amounts of shareholders who have no row there. */
export function totals(holdings: Doc[], sheet: unknown[][], editedRow: unknown[], at: ColumnPlaces): [number, number] {
  const idsInSheet = new Set(sheet.map((row) => row[at._id]))
  const otherHoldings = holdings.filter(({ _id }) => !idsInSheet.has(_id))
  // a new row counts once it has a name, or while the user types in it
  const rows = sheet.filter((row) => row[at._id] || row[NAME] || row === editedRow)
  const total = (field: 'fund_number' | 'dividend_number') =>
    sum(...otherHoldings.map((one) => one[field]), ...rows.map((row) => row[at[field]]))
  return [total('fund_number'), total('dividend_number')]
}
