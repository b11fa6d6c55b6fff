/** What work on goods is paid: a quarter of their price, and for each line at least a little. */
import { product, toNumber } from './amount.ts'
import { leftOf } from './open.ts'
import { amountsOf } from './record-amounts.ts'
import type { Doc } from './request.ts'

const SHARE_OF_PRICE = 0.25
const LEAST_PAY = 7.5

export const lineAmount = ({ quantity, unitPrice }: Doc) => Math.max(product(quantity, unitPrice, 1), LEAST_PAY)

/** The line that pays a worker for a delivery's line `sold`: for the pieces for which no worker is paid yet. */
export function pieceRate(sold: Doc, line: Doc = {}): Doc {
  const { unit } = sold
  const quantity = leftOf(sold, 'quantity')
  const unitPrice = Number((toNumber(sold.unitPrice) * SHARE_OF_PRICE).toPrecision(15))
  return { ...line, productId: sold, quantity, unit, unitPrice, amount: lineAmount({ quantity, unitPrice }) }
}

/** A line's amounts after its quantity or its price has changed. */
export const lineAmounts = (line: Doc, columns: string[], isPieceWork = false): Doc =>
  isPieceWork && line.productId ? { amount: lineAmount(line) } : amountsOf(line, { columns })
