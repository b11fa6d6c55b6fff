/** What work on goods is paid: a quarter of their price, and for each line at least a little. */
import { product, toNumber } from './amount.ts'
import type { Doc } from './request.ts'

const SHARE_OF_PRICE = 0.25
const LEAST_PAY = 7.5

export const lineAmount = ({ quantity, unitPrice }: Doc) => Math.max(product(quantity, unitPrice, 1), LEAST_PAY)

/** A line of work on goods that went out. */
export function pieceRate(sold: Doc, line: Doc = {}): Doc {
  const { quantity, unit } = sold
  const unitPrice = Number((toNumber(sold.unitPrice) * SHARE_OF_PRICE).toPrecision(15))
  return { ...line, productId: sold, quantity, unit, unitPrice, amount: lineAmount({ quantity, unitPrice }) }
}
