/** From a written row to the record that the app would store. */
import { linesOf, placeOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { Row } from './sheet.ts'

export interface Lookup {
  find(tbname: string, name: unknown): Doc | undefined
  /** Like `find`, for names that must be there. */
  get(tbname: string, name: unknown): Doc
}

export const money = (amount: number) => Math.round(amount * 10_000) / 10_000

/**
 * Every column has its value, its default or nothing, and names have the ids that they stand for. `start` is what is
 * stored already.
 */
export function recordOf(row: Row, columns: Column[], books: Lookup, start: Doc = {}): Doc {
  const registered = row.register_date ?? now()
  const record: Doc = Object.fromEntries(columns.map(({ id, defaultVal }) => [id, defaultVal ?? '']))
  Object.assign(record, { register_date: registered, up_time: registered }, start, row)
  for (const column of columns) Object.assign(record, reference(column, row, books))
  return { ...record, _id: start._id }
}

function reference({ id, type, selTbname, selisEdit, datar }: Column, row: Row, books: Lookup): Doc {
  const from = selTbname ?? datar?.tbname
  const name = row[id]
  if (!from || !name || type === 'selArray' || `${id}_fid` in row) return {}
  if (type === 'selSupplierArr')
    return { [`${id}_fids`]: name.split(',').map((one: string) => books.get(from, one)._id) }
  const mayBeTyped = selisEdit || datar
  const record = mayBeTyped ? books.find(from, name) : books.get(from, name)
  return record ? { [`${id}_fid`]: record._id } : {}
}

/** Lines take unit and price from what they refer to, unless they have their own; a voucher's unit is its sum. */
export function linesOfRow(row: Row, tbname: string, books: Lookup): Doc[] {
  const { columns } = linesOf(placeOf(tbname)!.route)!.tb_options!
  const cardTbname = columns.find(({ id }) => id === 'productId')?.cardTbname
  const isCounted = columns.some(({ id }) => id === 'quantity')
  return row.detail!.map((line) => {
    const source = cardTbname && line.productId ? books.get(cardTbname, line.productId) : undefined
    const price = isCounted ? priced(line, source) : {}
    const register_date = row.register_date ?? now()
    const record = { register_date, ...line, ...price, ...(source && { productId: source._id }) }
    return recordOf(record, columns, books)
  })
}

function priced({ quantity = 1, unitPrice, unit }: Row, source: Doc = {}) {
  const isVoucher = source.dueAmount !== undefined
  const price = unitPrice ?? (isVoucher ? source.dueAmount : source.unitPrice) ?? 0
  const counted = unit ?? (isVoucher ? undefined : source.unit)
  return { quantity, unitPrice: price, amount: money(quantity * price), ...(counted && { unit: counted }) }
}

/** What the lines come to, for records that have a sum. */
export function sums(lines: Doc[], discount = 0) {
  const amount = money(lines.reduce((total, line) => total + Math.max(Number(line.amount) || 0, 0), 0))
  return amount ? { amount, dueAmount: money(amount - discount) } : {}
}
