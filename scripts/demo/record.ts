/** Turns a row of the demo books into the record that the app would store. */
import { money } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { sumOfPositiveLines } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import type { Column, TableData } from '#model/table.ts'
import type { Row } from './sheet.ts'

export interface Lookup {
  find(tbname: string, name: unknown): Doc | undefined
  /** Like `find`, for names that must be there. */
  get(tbname: string, name: unknown): Doc
}

/** `start` is the stored record that the row changes, if there is one. */
export function recordOf({ key: _, ...row }: Row, columns: Column[], books: Lookup, start: Doc = {}): Doc {
  const registered = row.register_date ?? now()
  const record: Doc = Object.fromEntries(columns.map(({ id, defaultVal }) => [id, defaultVal ?? '']))
  Object.assign(record, { register_date: registered, up_time: registered }, start, row)
  for (const column of columns) Object.assign(record, reference(column, row, books))
  delete record.uid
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

/** Adds a missing price to a line: the price of the article, or the sum of the debt that the line pays. */
export function lineOf(line: Row, { tb_options }: TableData, books: Lookup): Doc {
  const { columns } = tb_options!
  const cardTbname = columns.find(({ id }) => id === 'productId')?.cardTbname
  const source = cardTbname && line.productId ? books.get(cardTbname, line.productId) : undefined
  const isCounted = columns.some(({ id }) => id === 'quantity')
  // The line gets the whole record, as on a form, and not only the record's id. The server compares the sum in this
  // record with the stored sum, and refuses the line if they differ.
  const named = source && { productId: source }
  return recordOf({ ...line, ...(isCounted && priced(line, source)), ...named }, columns, books)
}

function priced({ quantity = 1, unitPrice, unit }: Row, source: Doc = {}) {
  const isVoucher = source.dueAmount !== undefined
  const price = unitPrice ?? (isVoucher ? source.dueAmount : source.unitPrice) ?? 0
  const unitOfGoods = unit ?? (isVoucher ? undefined : source.unit)
  return { quantity, unitPrice: price, amount: money(quantity * price), ...(unitOfGoods && { unit: unitOfGoods }) }
}

export function sums(lines: Doc[], discount = 0) {
  const amount = sumOfPositiveLines(lines)
  return amount ? { amount, dueAmount: money(amount - discount) } : {}
}
