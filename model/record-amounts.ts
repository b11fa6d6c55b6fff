/** Calculates a record's amounts from its other fields: for forms and sheets, and on the server for vouchers. */
import { difference, isNumeric, money, product, toNumber } from './amount.ts'
import type { Doc } from './request.ts'

interface AmountRules {
  columns: string[]
  lineColumns?: string[]
  changed?: string
}

/** When a user types the purchase price of an article, its sale price becomes a multiple of that. */
const SALE_FACTOR = 1.5

/** Enough for a quantity and a price with four decimals each. */
const MOST_PLACES = 8

/** Returns only the calculated fields, not the whole record. */
export function amountsOf(record: Doc, { columns, lineColumns = [], changed }: AmountRules): Doc {
  const has = (...ids: string[]) => ids.every((id) => columns.includes(id))
  const isSet = (id: string) => toNumber(record[id]) !== 0
  if (changed === 'buyPrice' && has('buyPrice', 'unitPrice'))
    // an emptied purchase price does not set the sale price to 0
    return isNumeric(record.buyPrice) ? { unitPrice: product(record.buyPrice, SALE_FACTOR, 4) } : {}
  const isInOtherUnit = isSet('conQuantity') && isSet('conUnitPrice')
  if (has('amount') && isInOtherUnit) return { amount: product(record.conQuantity, record.conUnitPrice, 4) }
  // In a line that pays a debt, the price becomes the amount that the user types. If he empties the amount, the price
  // stays, so that the amount can be worked out from the price again.
  if (changed === 'amount' && paysDebt(record))
    return isSet('amount') && toNumber(record.amount) !== toNumber(record.unitPrice) ? { unitPrice: record.amount } : {}
  if (has('quantity', 'unitPrice', 'amount'))
    return { amount: lineAmount(record, record[has('price') ? 'price' : 'unitPrice']) }
  return totals(record, has('amount', 'dueAmount', 'discount'), lineColumns.includes('amount'))
}

/** Rounded to one decimal. Only a line that settles a debt, or whose stored amount is not rounded, keeps its cents. */
function lineAmount(line: Doc, price: unknown) {
  const { quantity, amount } = line
  const exact = product(quantity, price, MOST_PLACES)
  return paysDebt(line) || (exact !== 0 && toNumber(amount) === exact) ? exact : product(quantity, price, 1)
}

/** The line refers to a debt, and not to goods. */
const paysDebt = ({ quantity, productId }: Doc) => toNumber(quantity) === 1 && productId?.dueAmount !== undefined

export const sumOfPositiveLines = (lines: Doc[]) =>
  money(...lines.map((line) => line.amount).filter((amount) => toNumber(amount) > 0))

function totals(record: Doc, isDue: boolean, sumsLines: boolean) {
  const changes: Doc = {}
  if (sumsLines && Array.isArray(record.detail)) changes.amount = sumOfPositiveLines(record.detail)
  if (isDue) changes.dueAmount = money(difference(changes.amount ?? record.amount, record.discount))
  return changes
}
