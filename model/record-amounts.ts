/** Which of a record's amounts follow from its other fields: the same for the form and for what is stored. */
import { difference, isNumeric, money, product, toNumber } from './amount.ts'
import type { Doc } from './request.ts'

export interface AmountRules {
  /** Ids of the record's columns. */
  columns: string[]
  /** Ids of the columns of its lines. */
  lineColumns?: string[]
  changed?: string
}

/** When a user types the purchase price of goods, their sale price becomes so many times that. */
const SALE_FACTOR = 1.5

/** Quantities and prices have four decimals each at the most. */
const MOST_PLACES = 8

/** The fields that change, with their new values. */
export function amountsOf(record: Doc, { columns, lineColumns = [], changed }: AmountRules): Doc {
  const has = (...ids: string[]) => ids.every((id) => columns.includes(id))
  const isSet = (id: string) => toNumber(record[id]) !== 0
  if (changed === 'buyPrice' && has('buyPrice', 'unitPrice'))
    // goods whose purchase price is being typed anew are not free meanwhile
    return isNumeric(record.buyPrice) ? { unitPrice: product(record.buyPrice, SALE_FACTOR, 4) } : {}
  if (has('amount') && isSet('conQuantity') && isSet('conUnitPrice'))
    return { amount: product(record.conQuantity, record.conUnitPrice, 4) }
  // a user who types what a customer has paid changes the price; an emptied amount comes back when he leaves it
  if (changed === 'amount' && paysDebt(record))
    return isSet('amount') && toNumber(record.amount) !== toNumber(record.unitPrice) ? { unitPrice: record.amount } : {}
  if (has('quantity', 'unitPrice', 'amount'))
    return { amount: lineAmount(record, record[has('price') ? 'price' : 'unitPrice']) }
  return totals(record, has('amount', 'dueAmount', 'discount'), lineColumns.includes('amount'))
}

/** Rounded to one decimal; lines that settle a debt keep their cents, as do those that came with the exact amount. */
function lineAmount(line: Doc, price: unknown) {
  const { quantity, amount } = line
  const exact = product(quantity, price, MOST_PLACES)
  return paysDebt(line) || (exact !== 0 && toNumber(amount) === exact) ? exact : product(quantity, price, 1)
}

/** The line names a record with a sum that is due, and not goods. */
const paysDebt = ({ quantity, productId }: Doc) => toNumber(quantity) === 1 && productId?.dueAmount !== undefined

/** Lines of zero or less do not count. */
export const sumOfLines = (lines: Doc[]) =>
  money(...lines.map((line) => line.amount).filter((amount) => toNumber(amount) > 0))

function totals(record: Doc, isDue: boolean, linesCount: boolean) {
  const changes: Doc = {}
  if (linesCount && Array.isArray(record.detail)) changes.amount = sumOfLines(record.detail)
  if (isDue) changes.dueAmount = money(difference(changes.amount ?? record.amount, record.discount))
  return changes
}
