/** Before a voucher is saved or deleted: locks the goods, debts or delivered pieces that its lines name. */
import { hasQuantities, isRecord } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { lockRows, Refusal, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import type { Line } from './lines.ts'
import type { Voucher } from './vouchers.ts'

/**
 * Locks the items: a colleague who saves a voucher with the same items has to wait. Goods that the user has typed on a
 * line are added first. Returns the items by id, without deleted ones.
 */
export async function lockItems(
  tx: Database,
  { itemTable, lineColumns }: Voucher,
  clerk: Clerk,
  lines: Line[],
  removedLines: Doc[],
): Promise<Map<string, Doc>> {
  if (!itemTable || !hasQuantities(lineColumns)) return new Map()
  const linesWithTypedGoods = lines.filter(({ sent, itemId }) => !itemId && isRecord(sent.productId))
  if (linesWithTypedGoods.length) {
    const ids = await clerk.addGoods(itemTable, linesWithTypedGoods.map(asGoods)).catch((error) => {
      throw error instanceof Refusal ? new Refusal('添加失败！', error.status) : error
    })
    linesWithTypedGoods.forEach((line, at) => (line.itemId = ids[at]!))
  }
  const idsBefore = [...lines.map(({ stored }) => stored), ...removedLines].map((line) => line?.productId)
  const ids = [...lines.map(({ itemId }) => itemId), ...idsBefore].filter((id) => typeof id === 'string' && id !== '')
  const records = ids.length ? await lockRows(tx, itemTable, { _id: { $in: [...new Set(ids)] }, gid: clerk.gid }) : []
  return new Map(records.map((record) => [record._id, record]))
}

const asGoods = ({ sent: { productId: goods } }: Line): Doc => ({ ...goods, existCount: goods.existCount || 0 })
