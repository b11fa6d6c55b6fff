/** The lines of a record: where they stand, and what a picked record becomes as a line. */
import { difference, fixed, product, toNumber } from '#model/amount.ts'
import { leftOf } from '#model/open.ts'
import { pieceRate } from '#model/piece-rate.ts'
import { amountsOf } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { PriceOf } from './costs.ts'

export const LINES_A_PAGE = 5

const firstOnPage = ({ page }: PageData) => (page - 1) * LINES_A_PAGE

/** The lines on the page that the form shows, with their places in the record. */
export const shownLines = (record: Doc, fa: PageData): { line: Doc; place: number }[] =>
  (Array.isArray(record.detail) ? record.detail : [])
    .slice(firstOnPage(fa), firstOnPage(fa) + LINES_A_PAGE)
    .map((line, row) => ({ line, place: firstOnPage(fa) + row }))

export const pagesOf = (lines: unknown[]) => Math.max(Math.ceil(lines.length / LINES_A_PAGE), 1)

const textAmount = (quantity: unknown, price: unknown) => fixed(product(quantity, price, 1), 1)

/** Goods chosen with a quantity. */
const chosen = ({ selectQuantity, unit, unitPrice }: Doc): Doc => ({
  quantity: selectQuantity,
  unit,
  unitPrice,
  amount: textAmount(selectQuantity, unitPrice),
})

/** A record that is not settled yet, or not all of it. */
function owed(item: Doc, { discount }: Doc): Doc {
  const due = leftOf(item, 'dueAmount')
  return { unitPrice: due, amount: toNumber(due), dueAmount: difference(due, discount) }
}

const copied = ({ quantity, unit, unitPrice }: Doc): Doc => ({
  quantity,
  unit,
  unitPrice,
  amount: textAmount(quantity, unitPrice),
})

export interface LineStart {
  /** A line before anything is entered, with its defaults. */
  empty: Doc
  isPieceWork?: boolean
  /** What goods cost, where that is not what they are sold for. */
  priceOf?: PriceOf
}

const priced = (item: Doc, { priceOf }: LineStart): Doc => (priceOf ? { ...item, unitPrice: priceOf(item) } : item)

/** Lines that show no card of what was picked say themselves what it is called. */
function begin(item: Doc, empty: Doc): Doc {
  const line = { ...empty, productId: item }
  return 'productId' in empty ? line : take(line, { name: item.name, size: item.size })
}

/** One of several records picked at once, as a line. */
export function lineFrom(item: Doc, start: LineStart): Doc {
  const { empty, isPieceWork } = start
  const line = begin(item, empty)
  if (item.selectQuantity) return take(line, chosen(priced(item, start)))
  if (item.dueAmount) return take(line, owed(item, empty))
  if (isPieceWork) return take(line, pieceRate(item))
  return item.quantity || item.unitPrice ? take(line, copied(priced(item, start))) : line
}

/** A single picked record, as a line that the user goes on to fill in, or leaves as it is. */
export function lineOf(item: Doc, start: LineStart): Doc {
  const { empty, isPieceWork } = start
  const line = begin(item, empty)
  if (isPieceWork && item.unitPrice) return take(line, pieceRate(item))
  const due = item.dueAmount && leftOf(item, 'dueAmount')
  take(line, { unitPrice: priced(item, start).unitPrice || due, unit: item.unit, amount: toNumber(due) || '' })
  return Object.assign(line, amountsOf(line, { columns: Object.keys(empty) }))
}

/** Only what the picked record has and the line has room for. */
function take(line: Doc, values: Doc) {
  for (const [field, value] of Object.entries(values))
    if (field in line && value !== undefined && value !== '') line[field] = value
  return line
}
