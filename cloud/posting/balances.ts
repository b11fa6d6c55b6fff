/** Moves the running balances of those whom a voucher is about, and tells what became of them. */
import { difference, round, sum } from '#model/amount.ts'
import { movedBalance } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { lockRows, merge, type Database } from '#cloud/store/index.ts'
import type { Voucher } from './vouchers.ts'

/** Balances have one decimal. What is rounded when it is posted is rounded alike when it is taken back. */
const dueOf = (record?: Doc) => round(record?.oldAccount, 1)

/** `before` is the voucher as it was last posted, `after` as it is now; either may be missing. */
export async function moveBalances(tx: Database, voucher: Voucher, gid: string, before?: Doc, after?: Doc) {
  // only a column that says where its people are looked up has balances behind it
  const partners = voucher.columns.find(({ id }) => id === 'supplier')?.datar?.tbname
  if (!partners || !voucher.sign) return []
  const [was, is] = [dueOf(before), dueOf(after)]
  const dues = new Map<string, number>()
  if (before?.supplier_fid) dues.set(before.supplier_fid, -was)
  if (after?.supplier_fid) dues.set(after.supplier_fid, sum(dues.get(after.supplier_fid), is))

  const people = (await lockRows(tx, partners, [...dues.keys()])).filter((one) => one.gid === gid)
  const current = (after ?? before)?.supplier_fid
  if (!people.some(({ _id }) => _id === current)) return []
  const move = async (tbname: string, record: Doc, due: unknown) => {
    const balanceAccount = movedBalance(record.balanceAccount, due, voucher.sign!)
    if (balanceAccount === undefined) return undefined
    await merge(tx, tbname, [{ _id: record._id, balanceAccount, used: 1 }])
    return record.balanceAccount === balanceAccount ? '无变化' : `成功${balanceAccount}`
  }

  const messages: string[] = []
  for (const one of people) {
    const outcome = await move(partners, one, dues.get(one._id))
    if (outcome && one._id === current) messages.push(`往来账调整${outcome}`)
  }
  if (voucher.movesCash) {
    const [company] = await lockRows(tx, 'T_group', [gid])
    const outcome = company && (await move('T_group', company, difference(is, was)))
    if (outcome) messages.push(`余额调整${outcome}`)
  }
  return messages
}
