/** The lines of a record: where they stand, and what a picked record becomes as a line. */
import { difference, fixed, product, toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'

export const LINES_A_PAGE = 5

const firstOnPage = ({ page }: PageData) => (page - 1) * LINES_A_PAGE

/** The lines on the page that the form shows, with their places in the record. */
export const shownLines = (record: Doc, fa: PageData): { line: Doc; place: number }[] =>
  (Array.isArray(record.detail) ? record.detail : [])
    .slice(firstOnPage(fa), firstOnPage(fa) + LINES_A_PAGE)
    .map((line, row) => ({ line, place: firstOnPage(fa) + row }))

export const lineAt = (row: number, fa: PageData) => firstOnPage(fa) + row

export const pagesOf = (lines: unknown[]) => Math.max(Math.ceil(lines.length / LINES_A_PAGE), 1)

const SHARE_OF_PRICE = 0.25
const LEAST_PAY = 7.5

/** Piece work is paid at a quarter of the goods' price, and never less than its least pay. */
export function pieceLine(picked: Doc): Doc {
  const unitPrice = Number((toNumber(picked.unitPrice) * SHARE_OF_PRICE).toPrecision(15))
  return {
    productId: picked,
    quantity: picked.quantity,
    unit: picked.unit,
    unitPrice,
    amount: Math.max(product(picked.quantity, unitPrice, 1), LEAST_PAY),
  }
}

const textAmount = (quantity: unknown, price: unknown) => fixed(product(quantity, price, 1), 1)

/** Goods chosen with a quantity. */
const chosen = (item: Doc): Doc => ({
  productId: item,
  quantity: item.selectQuantity,
  unit: item.unit,
  unitPrice: item.unitPrice,
  amount: textAmount(item.selectQuantity, item.unitPrice),
})

/** A record that is not settled yet. */
const owed = (item: Doc, discount: unknown): Doc => ({
  productId: item,
  unitPrice: item.dueAmount,
  amount: toNumber(item.dueAmount),
  dueAmount: difference(item.dueAmount, discount),
})

const copied = (item: Doc): Doc => ({
  productId: item,
  quantity: item.quantity ?? '',
  unit: item.unit ?? '',
  unitPrice: item.unitPrice ?? '',
  amount: textAmount(item.quantity, item.unitPrice),
})

/** `rule` is the record table's own way to make a line, when it has one. */
export function lineFrom(item: Doc, template: Doc, rule?: string): Doc {
  if (item.selectQuantity) return { ...template, ...chosen(item) }
  if (item.dueAmount) return { ...template, ...owed(item, template.discount) }
  if (rule === 'piecework') return { ...template, ...pieceLine(item) }
  if (rule === 'reference') return { ...template, productId: item }
  return { ...template, ...copied(item) }
}
