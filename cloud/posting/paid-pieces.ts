/**
 * A user corrects how many pieces were delivered. The server then stores how many are left to pay, and tells him how
 * many were paid already.
 */
import { grouped } from '#model/grouped.ts'
import { isUsed } from '#model/posting.ts'
import { plain, sum, toNumber } from '#model/amount.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { ofCompanies, type Line } from './lines.ts'
import { reckonRests } from './rest.ts'
import { vouchers, type Voucher } from './vouchers.ts'

export async function reckonPaidPieces(
  tx: Database,
  { lineTable }: Voucher,
  gid: string,
  lines: Line[],
): Promise<string[]> {
  const isChanged = ({ sent, stored }: Line) => stored && toNumber(stored.quantity) !== toNumber(sent.quantity)
  const changedLines = [...lines.entries()].filter(([, line]) => isChanged(line) && isUsed(line.stored!))
  const pieceWork = vouchers.find(({ isPieceWork, itemTable }) => isPieceWork && itemTable === lineTable)
  if (!changedLines.length || !pieceWork) return []
  const ids = changedLines.map(([, { stored }]) => stored!._id)
  await reckonRests(tx, pieceWork, ids)
  const found = await find(tx, pieceWork.lineTable, { productId: { $in: ids }, ...ofCompanies(gid) })
  const payLinesOfPieces = grouped(found, ({ productId }) => productId)
  return changedLines.flatMap(([at, { stored, sent }]) => {
    const counts = payLinesOfPieces.get(stored!._id)?.map(({ quantity }) => quantity) ?? []
    if (!counts.length || sum(...counts) === toNumber(sent.quantity)) return []
    return `第${at + 1}项已按${plain(sum(...counts))}计件，请核对记工`
  })
}
