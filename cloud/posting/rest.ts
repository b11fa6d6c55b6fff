/** What is left of debts, and of delivered pieces to pay, reckoned from all lines that settle or pay them. */
import { sum } from '#model/amount.ts'
import { restAfter } from '#model/open-records.ts'
import { isUsed } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { find, lockRows, merge, type Database } from '#cloud/store/index.ts'
import { isPosted, ofCompanies, POSTED } from './lines.ts'
import type { Voucher } from './vouchers.ts'

export const amountSettledBy = ({ due }: Voucher, line: Doc): unknown =>
  due === 'quantity' ? line.oldQuantity : line.amount

function settledById(voucher: Voucher, lines: Doc[]): Map<string, unknown[]> {
  const amounts = new Map<string, unknown[]>()
  for (const line of lines.filter((one) => one.productId && isPosted(one))) {
    if (!amounts.has(line.productId)) amounts.set(line.productId, [])
    amounts.get(line.productId)!.push(amountSettledBy(voucher, line))
  }
  return amounts
}

/** The ids of debts and pieces of which the lines settle another amount than before. */
export function settledAnew(voucher: Voucher, before: Doc[], after: Doc[]): string[] {
  const [settledBefore, settledAfter] = [settledById(voucher, before), settledById(voucher, after)]
  const ids = [...new Set([...settledBefore.keys(), ...settledAfter.keys()])]
  // all others keep their rest: older debts that were paid in part have none, and count as settled
  return ids.filter((id) => sum(...(settledBefore.get(id) ?? [])) !== sum(...(settledAfter.get(id) ?? [])))
}

/** What is left of each debt or delivery of pieces, by its id. The caller has locked them and written their lines. */
export async function restsOf(tx: Database, voucher: Voucher, records: Doc[]): Promise<Map<string, number>> {
  if (!records.length) return new Map()
  const productId = { $in: records.map(({ _id }) => _id) }
  const fields = ['productId', 'amount', 'oldQuantity']
  const filter = { productId, ...POSTED, ...ofCompanies(records[0]!.gid) }
  const settled = settledById(voucher, await find(tx, voucher.lineTable, filter, { fields }))
  return new Map(records.map((record) => [record._id, restAfter(record, voucher.due!, settled.get(record._id) ?? [])]))
}

/** Stores what is left after a user has corrected delivered pieces, or the lines of a payment without the payment. */
export async function reckonRests(tx: Database, voucher: Voucher, ids: string[]) {
  const records = ids.length ? (await lockRows(tx, voucher.itemTable, ids)).filter(isUsed) : []
  const rests = await restsOf(tx, voucher, records)
  const changed = records.filter(({ _id, rest }) => rest !== rests.get(_id))
  await merge(
    tx,
    voucher.itemTable,
    changed.map(({ _id }) => ({ _id, rest: rests.get(_id) })),
  )
}
