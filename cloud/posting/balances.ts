/**
 * Moves the balances of partners and of the company. This does nothing yet, since no voucher has a column `supplier`
 * whose `datar` names the table of the partners.
 */
import { difference, round, sum } from '#model/amount.ts'
import { movedBalance } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { lockRows, merge, type Database } from '#cloud/store/index.ts'
import type { Voucher } from './vouchers.ts'

/** Rounded, so that deleting a voucher moves the balance back by exactly the same amount. */
const amountMovedBy = (partner: Doc, record?: Doc) =>
  record && record.supplier_fid === partner._id ? round(record.oldAccount, 1) : 0

/** A new voucher has no `recordBefore`, a deleted one no `recordAfter`. */
export async function moveBalances(tx: Database, voucher: Voucher, gid: string, recordBefore?: Doc, recordAfter?: Doc) {
  const partnerTable = voucher.columns.find(({ id }) => id === 'supplier')?.datar?.tbname
  if (!partnerTable || !voucher.sign) return []
  const ids = [recordBefore, recordAfter].flatMap((record) => record?.supplier_fid || [])
  const partners = (await lockRows(tx, partnerTable, [...new Set(ids)])).filter((one) => one.gid === gid)
  const move = async (tbname: string, record: Doc, change: unknown) => {
    const balanceAccount = movedBalance(record.balanceAccount, change, voucher.sign!)
    if (balanceAccount === undefined) return undefined
    await merge(tx, tbname, [{ _id: record._id, balanceAccount, used: 1 }])
    return record.balanceAccount === balanceAccount ? '无变化' : `成功${balanceAccount}`
  }

  const messages: string[] = []
  const changes: number[] = []
  for (const one of partners) {
    const change = difference(amountMovedBy(one, recordAfter), amountMovedBy(one, recordBefore))
    changes.push(change)
    const outcome = await move(partnerTable, one, change)
    if (outcome && one._id === (recordAfter ?? recordBefore)?.supplier_fid) messages.push(`往来账调整${outcome}`)
  }
  // the company's balance moves only if the partner still exists
  if (voucher.movesCash && partners.length) {
    const [company] = await lockRows(tx, 'T_group', [gid])
    const outcome = company && (await move('T_group', company, sum(...changes)))
    if (outcome) messages.push(`余额调整${outcome}`)
  }
  return messages
}
