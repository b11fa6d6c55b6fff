/** The lines of a record: the form shows five at a time, and makes a line of each record that the user picks. */
import { difference, fixed, product, toNumber } from '#model/amount.ts'
import { leftOf } from '#model/open-records.ts'
import { pieceRate } from '#model/piece-rate.ts'
import { amountsOf } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { PriceOf } from './purchase-prices.ts'

export const LINES_A_PAGE = 5

const firstOnPage = ({ page }: PageData) => (page - 1) * LINES_A_PAGE

export const shownLines = (record: Doc, fa: PageData): { line: Doc; place: number }[] =>
  (Array.isArray(record.detail) ? record.detail : [])
    .slice(firstOnPage(fa), firstOnPage(fa) + LINES_A_PAGE)
    .map((line, row) => ({ line, place: firstOnPage(fa) + row }))

export const pagesOf = (lines: unknown[]) => Math.max(Math.ceil(lines.length / LINES_A_PAGE), 1)

const valuesOfGoods = ({ unit, unitPrice }: Doc, quantity: unknown): Doc => ({
  quantity,
  unit,
  unitPrice,
  amount: fixed(product(quantity, unitPrice, 1), 1),
})

function valuesOfDebt(item: Doc, { discount }: Doc): Doc {
  const due = leftOf(item, 'dueAmount')
  return { unitPrice: due, amount: toNumber(due), dueAmount: difference(due, discount) }
}

export interface LineStart {
  template: Doc
  /** The line pays for work on delivered goods, at a rate that follows from their price. */
  isPieceWork?: boolean
  /** Gives the price of goods that the firm buys; without it a line has their sale price. */
  priceOf?: PriceOf
}

const withPrice = (item: Doc, { priceOf }: LineStart): Doc => (priceOf ? { ...item, unitPrice: priceOf(item) } : item)

/** Most lines show a card of the picked record. The lines of a claim get the record's name and size instead. */
function lineFor(item: Doc, template: Doc): Doc {
  const line = { ...template, productId: item }
  return 'productId' in template ? line : copyInto(line, { name: item.name, size: item.size })
}

/** A complete line for one of several picked records. In the list of goods, the user has also typed quantities. */
export function filledLine(item: Doc, start: LineStart): Doc {
  const { template, isPieceWork } = start
  const line = lineFor(item, template)
  if (item.selectQuantity) return copyInto(line, valuesOfGoods(withPrice(item, start), item.selectQuantity))
  if (item.dueAmount) return copyInto(line, valuesOfDebt(item, template))
  if (isPieceWork) return copyInto(line, pieceRate(item))
  return item.quantity || item.unitPrice ? copyInto(line, valuesOfGoods(withPrice(item, start), item.quantity)) : line
}

/** The line for a single picked record. Goods have no quantity yet: the user types it in the line's form. */
export function lineToFill(item: Doc, start: LineStart): Doc {
  const { template, isPieceWork } = start
  const line = lineFor(item, template)
  if (isPieceWork && item.unitPrice) return copyInto(line, pieceRate(item))
  const due = item.dueAmount && leftOf(item, 'dueAmount')
  copyInto(line, { unitPrice: withPrice(item, start).unitPrice || due, unit: item.unit, amount: toNumber(due) || '' })
  return Object.assign(line, amountsOf(line, { columns: Object.keys(template) }))
}

function copyInto(line: Doc, values: Doc) {
  for (const [field, value] of Object.entries(values))
    if (field in line && value !== undefined && value !== '') line[field] = value
  return line
}
