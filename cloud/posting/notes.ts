/** After a save the user reads these notes, if his voucher has done something else than he would expect. */
import { plain, toNumber } from '#model/amount.ts'
import { hasQuantities } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { findOne, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import { noteColleaguesOnSave } from './colleagues.ts'
import { countPosted, isPosted, type Line } from './lines.ts'
import { noteMonthOfPay } from './pay-runs.ts'
import { partnerOf, type Voucher } from './vouchers.ts'

interface Saved {
  lines: Line[]
  items: Map<string, Doc>
  recordAfter: Doc
  recordBefore?: Doc
  sent: Doc
}

export const notesOnSave = async (tx: Database, voucher: Voucher, clerk: Clerk, saved: Saved) => {
  const { lines, items, recordAfter, recordBefore } = saved
  return [
    ...(await noteDeletedPartner(tx, voucher, recordAfter, recordBefore)),
    ...noteLinesNotCounted(voucher, lines, items),
    ...noteReturnedGoods(lines),
    ...(await noteMonthOfPay(tx, voucher, recordAfter, recordBefore)),
    ...(await noteColleaguesOnSave(tx, voucher, clerk, saved)),
  ]
}

/** If a voucher pays only a part of a debt, or only some delivered pieces, the user reads how much is still unpaid. */
export function noteWhatStaysOpen(voucher: Voucher, lines: Line[], items: Map<string, Doc>): string[] {
  if (!voucher.due) return []
  const isNew = ({ sent, stored }: Line) =>
    ['amount', 'quantity'].some((field) => toNumber(stored?.[field]) !== toNumber(sent[field]))
  return lines.slice(0, countPosted(lines, voucher)).flatMap((line, at) => {
    const rest = toNumber(items.get(line.itemId)?.rest)
    const which = lines.length > 1 ? `第${at + 1}项` : ''
    return rest && isNew(line) ? `${which}还差${plain(rest)}，仍列为未结` : []
  })
}

/** Finds lines that change no stock and settle nothing, though the form looks as if they did. */
function noteLinesNotCounted(voucher: Voucher, lines: Line[], items: Map<string, Doc>): string[] {
  if (!voucher.itemTable || !hasQuantities(voucher.lineColumns)) return []
  const posted = voucher.sign ? countPosted(lines, voucher) : lines.length
  return lines.flatMap(({ sent, stored, itemId: id }, at) => {
    const isSame = stored?.productId === id
    // A line without goods, such as freight, keeps all lines below it from changing the stock. Suppose a line has taken
    // 10 pieces. The user then adds freight above it, and changes 10 to 8. Each save tells him that the 8 does not count.
    const counted = stored && isPosted(stored) ? stored.oldQuantity : stored?.quantity
    if (!id || (isSame && toNumber(counted) === toNumber(sent.quantity))) return []
    if (!isSame && !items.has(id))
      return `第${at + 1}项所选的内容已被删除，${voucher.due ? '没有计入' : '存量没有变动'}`
    return at < posted ? [] : `第${at + 1}项排在自由填写的明细后面，没有计入`
  })
}

/** The voucher's sum leaves out amounts below zero, such as those of returned goods, which do go back into stock. */
function noteReturnedGoods(lines: Line[]): string[] {
  const isNew = ({ sent, stored }: Line) => toNumber(stored?.amount) !== toNumber(sent.amount)
  const places = lines.flatMap((line, at) => (toNumber(line.sent.amount) < 0 && isNew(line) ? at + 1 : []))
  return places.length ? [`第${places.join('、')}项金额小于0，没有计入总额`] : []
}

/** If a colleague has deleted the partner while the form was open, the voucher keeps only his name. */
async function noteDeletedPartner(
  tx: Database,
  voucher: Voucher,
  recordAfter: Doc,
  recordBefore?: Doc,
): Promise<string[]> {
  const { withoutPartner, columns } = voucher
  const { id, title, selTbname } = columns[0]!
  const _id = recordAfter[partnerOf(voucher)]
  if (withoutPartner || !selTbname || !_id || _id === recordBefore?.[partnerOf(voucher)]) return []
  return (await findOne(tx, selTbname, { _id, gid: recordAfter.gid }))
    ? []
    : [`${title}${recordAfter[id] && `“${recordAfter[id]}”`}已被删除，本单只保留名称`]
}
