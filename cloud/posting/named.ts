/** Locks the goods, debts or jobs on a voucher's lines. Goods that the user has typed on a line are added first. */
import { hasQuantities, isNamed } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { lockRows, Refusal, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import type { Line } from './lines.ts'
import type { Voucher } from './vouchers.ts'

/** Resolves them by their ids. Deleted ones are missing, and those of another company. */
export async function lockNamed(
  tx: Database,
  { names, lineColumns }: Voucher,
  clerk: Clerk,
  lines: Line[],
  dropped: Doc[],
): Promise<Map<string, Doc>> {
  if (!names || !hasQuantities(lineColumns)) return new Map()
  const typed = lines.filter(({ sent, named }) => !named && isNamed(sent.productId))
  if (typed.length) {
    const ids = await clerk.addGoods(names, typed.map(asGoods)).catch((error) => {
      throw error instanceof Refusal ? new Refusal('添加失败！', error.status) : error
    })
    typed.forEach((line, at) => (line.named = ids[at]!))
  }
  const before = [...lines.map(({ stored }) => stored), ...dropped].map((line) => line?.productId)
  const ids = [...lines.map(({ named }) => named), ...before].filter((id) => typeof id === 'string' && id !== '')
  const records = ids.length ? await lockRows(tx, names, { _id: { $in: [...new Set(ids)] }, gid: clerk.gid }) : []
  return new Map(records.map((record) => [record._id, record]))
}

const asGoods = ({ sent: { productId: goods } }: Line): Doc => ({ ...goods, existCount: goods.existCount || 0 })
