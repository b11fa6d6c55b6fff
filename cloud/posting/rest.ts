/** What is left of debts and jobs, reckoned from all lines that settle or pay them. */
import { sum } from '#model/amount.ts'
import { restAfter } from '#model/open.ts'
import { isUsed } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { find, lockRows, merge, type Database } from '#cloud/store/index.ts'
import { isPosted, ofCompanies, POSTED } from './lines.ts'
import type { Voucher } from './vouchers.ts'

/** How much money a line settles, or how many pieces it pays. */
export const bookedBy = ({ due }: Voucher, line: Doc): unknown => (due === 'quantity' ? line.oldQuantity : line.amount)

/** What the posted lines book, by the id of the record that they name. */
function booked(voucher: Voucher, lines: Doc[]): Map<string, unknown[]> {
  const on = new Map<string, unknown[]>()
  for (const line of lines.filter((one) => one.productId && isPosted(one))) {
    if (!on.has(line.productId)) on.set(line.productId, [])
    on.get(line.productId)!.push(bookedBy(voucher, line))
  }
  return on
}

/**
 * The ids of records on which the lines book another amount than before. Only of these the rest is reckoned: older
 * records have none, and count as settled also when they were paid in part, until a user changes the payment.
 */
export function bookedAnew(voucher: Voucher, before: Doc[], after: Doc[]): string[] {
  const [was, is] = [booked(voucher, before), booked(voucher, after)]
  const ids = [...new Set([...was.keys(), ...is.keys()])]
  return ids.filter((id) => sum(...(was.get(id) ?? [])) !== sum(...(is.get(id) ?? [])))
}

/** What is left of each record, by its id. The caller has locked them and written their lines. */
export async function restsOf(tx: Database, voucher: Voucher, records: Doc[]): Promise<Map<string, number>> {
  if (!records.length) return new Map()
  const productId = { $in: records.map(({ _id }) => _id) }
  const fields = ['productId', 'amount', 'oldQuantity']
  const filter = { productId, ...POSTED, ...ofCompanies(records[0]!.gid) }
  const on = booked(voucher, await find(tx, voucher.lineTable, filter, { fields }))
  return new Map(records.map((record) => [record._id, restAfter(record, voucher.due!, on.get(record._id) ?? [])]))
}

/** Stores what is left of these records after a change elsewhere, as of a delivery. Saves of a payment do it anyway. */
export async function reckonRests(tx: Database, voucher: Voucher, ids: string[]) {
  const records = ids.length ? (await lockRows(tx, voucher.names, ids)).filter(isUsed) : []
  const rests = await restsOf(tx, voucher, records)
  const changed = records.filter(({ _id, rest }) => rest !== rests.get(_id))
  await merge(
    tx,
    voucher.names,
    changed.map(({ _id }) => ({ _id, rest: rests.get(_id) })),
  )
}
