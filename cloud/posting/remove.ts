/** Deletes a voucher with its lines, and moves stock, debts and balances back. The user reads the returned notes. */
import { hasQuantities, incomplete, isUsed } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { keepMessages, lockRows, messagesOf, Refusal, remove, saveKeyOf, type Database } from '#cloud/store/index.ts'
import { moveBalances } from './balances.ts'
import type { Clerk } from './clerk.ts'
import { noteColleaguesOnRemoval } from './colleagues.ts'
import { ofCompanies, matchLines, withItemIds } from './lines.ts'
import { lockItems } from './items.ts'
import { moveStock } from './stock.ts'
import { lockLines } from './sums.ts'
import { partnerOf, type Voucher } from './vouchers.ts'

/**
 * Called before several vouchers are deleted. Locks first the vouchers, then their lines, then the goods or debts on
 * these lines. `saveVoucher` has the same order: otherwise a save and a deletion could wait for each other.
 */
export async function lockVouchers(tx: Database, { tbname, lineTable, itemTable }: Voucher, vouchers: Doc[]) {
  const ids = vouchers.map(({ _id }) => _id)
  await lockRows(tx, tbname, ids)
  const lines = await lockRows(tx, lineTable, { sid: { $in: ids }, ...ofCompanies(...vouchers.map(({ gid }) => gid)) })
  const itemIds = lines.flatMap(({ productId }) => (typeof productId === 'string' && productId) || [])
  if (itemTable && itemIds.length) await lockRows(tx, itemTable, [...new Set(itemIds)])
}

export async function removeVoucher(tx: Database, voucher: Voucher, _id: string, clerk: Clerk): Promise<string[]> {
  const { tbname, lineTable, lineColumns } = voucher
  const rows = await clerk.requireRight('remove', tbname)
  const [record] = await lockRows(tx, tbname, [_id])
  if (record && clerk.otherCompanies.includes(record.gid)) throw new Refusal('记录不属于本公司，没有删除', 409)
  const keyOfDeletion = saveKeyOf(clerk, _id)
  // A missing voucher is no error: the user may have deleted it before, and lost the answer. For a voucher of a company
  // in which he does not work he gets the same answer, so that he does not learn whether the voucher exists.
  if (record?.gid !== clerk.gid) return messagesOf(tx, tbname, keyOfDeletion)
  if (isUsed(record)) throw new Refusal('不能删除已经被使用的记录，', 409)
  const storedLines = await lockLines(tx, voucher, record)
  if (storedLines.some(isUsed)) throw new Refusal('不能删除已经被使用的记录', 409)

  const lines = matchLines(storedLines, storedLines)
  const items = await lockItems(tx, voucher, clerk, lines, [])
  // a voucher with an incomplete line can be deleted only if its partner is missing
  const hasItsPartner = voucher.withoutPartner || record[partnerOf(voucher)]
  const refusal = hasItsPartner && hasQuantities(lineColumns) && incomplete(withItemIds(lines))
  if (refusal) throw new Refusal(refusal, 422)

  if (!(await remove(tx, tbname, { _id }, { rows }))) throw new Refusal('权限不足')
  if (storedLines.length) await remove(tx, lineTable, { _id: { $in: storedLines.map((line) => line._id) } })
  const stockNotes = await moveStock(tx, voucher, items, storedLines, [])
  await moveBalances(tx, voucher, clerk.gid, record)
  const messages = [...stockNotes, ...(await noteColleaguesOnRemoval(tx, voucher, clerk, record))]
  if (messages.length) await keepMessages(tx, tbname, keyOfDeletion, _id, messages)
  return messages
}
