/** Reckons what is left to pay: money of a debt, or delivered pieces for which no worker has been paid yet. */
import { sum } from '#model/amount.ts'
import { restAfter } from '#model/open-records.ts'
import { isUsed, POSTED } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { find, lockRows, merge, type Database } from '#cloud/store/index.ts'
import { isPosted, ofCompanies } from './lines.ts'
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

/** Returns the ids of the debts and pieces whose settled amount has changed. */
export function settledAnew(voucher: Voucher, linesBefore: Doc[], linesAfter: Doc[]): string[] {
  const [settledBefore, settledAfter] = [settledById(voucher, linesBefore), settledById(voucher, linesAfter)]
  const ids = [...new Set([...settledBefore.keys(), ...settledAfter.keys()])]
  // Debts whose settled amount stays the same are left out. Some old ones count as settled although only a part was
  // paid: a new `rest` would open them again.
  return ids.filter((id) => sum(...(settledBefore.get(id) ?? [])) !== sum(...(settledAfter.get(id) ?? [])))
}

/** Returns the unpaid rest of each record, by id. The caller has locked the records, and written the lines. */
export async function restsOf(tx: Database, voucher: Voucher, records: Doc[]): Promise<Map<string, number>> {
  if (!records.length) return new Map()
  const productId = { $in: records.map(({ _id }) => _id) }
  const fields = ['productId', 'amount', 'oldQuantity']
  const filter = { productId, ...POSTED, ...ofCompanies(records[0]!.gid) }
  const settledAmounts = settledById(voucher, await find(tx, voucher.lineTable, filter, { fields }))
  return new Map(
    records.map((record) => [record._id, restAfter(record, voucher.due!, settledAmounts.get(record._id) ?? [])]),
  )
}

/**
 * Stores what is left to pay after a user has corrected the number of delivered pieces, or has changed lines of a
 * payment without opening the payment's form.
 */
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
