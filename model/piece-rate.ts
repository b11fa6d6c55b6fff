/** Piece work is paid a quarter of the price of the goods, and at least a small sum for each line. */
import { product, toNumber } from './amount.ts'
import { leftOf } from './open-records.ts'
import { amountsOf } from './record-amounts.ts'
import type { Doc } from './request.ts'

const SHARE_OF_PRICE = 0.25
export const LEAST_PAY = 7.5

export const pieceWorkPay = ({ quantity, unitPrice }: Doc) => Math.max(product(quantity, unitPrice, 1), LEAST_PAY)

/** Makes a line of piece work from `sold`, a delivery's line. Leaves out pieces that a worker was already paid for. */
export function pieceRate(sold: Doc, line: Doc = {}): Doc {
  const { unit } = sold
  const quantity = leftOf(sold, 'quantity')
  const unitPrice = Number((toNumber(sold.unitPrice) * SHARE_OF_PRICE).toPrecision(15))
  return { ...line, productId: sold, quantity, unit, unitPrice, amount: pieceWorkPay({ quantity, unitPrice }) }
}

export const lineAmounts = (line: Doc, columns: string[], isPieceWork = false): Doc =>
  isPieceWork && line.productId ? { amount: pieceWorkPay(line) } : amountsOf(line, { columns })
