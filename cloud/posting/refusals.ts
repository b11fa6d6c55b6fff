/** Refuses a voucher if colleagues have changed the records on its form, or if its lines don't fit together. */
import { plain, toNumber } from '#model/amount.ts'
import { isOpen, leftOf } from '#model/open-records.ts'
import { whichRecord, foreignTo, isUsed, SAVE_KEY, SEEN_KEY, SEEN_REST, worthOf } from '#model/posting.ts'
import { RECORD_KEY, type Doc } from '#model/request.ts'
import { OVERTAKEN, type Save } from '#model/voucher.ts'
import { Refusal } from '#cloud/store/index.ts'
import { isPosted, type Line } from './lines.ts'
import { amountSettledBy } from './rest.ts'
import { partnerOf, type Voucher } from './vouchers.ts'

/** After a colleague's save or a lost answer the form is out of date. It loads the record by the id in the refusal. */
export function refuseOvertaken(recordBefore: Doc, { record }: Save) {
  if (!record._id || (record[SAVE_KEY] ?? '') !== (recordBefore[SAVE_KEY] ?? ''))
    throw new Refusal(OVERTAKEN, 409, [recordBefore._id])
}

/** Once a receipt or a payment has settled a voucher, its amount and its partner can't change any more. */
export function refuseSettled(voucher: Voucher, recordBefore: Doc, recordAfter: Doc) {
  const settled = (one: Doc) => [isUsed(one), toNumber(one.dueAmount), one[partnerOf(voucher)] || ''].join()
  if (isUsed(recordBefore) && settled(recordAfter) !== settled(recordBefore))
    throw new Refusal('本条记录已经被使用，不能修改。', 409)
}

/** The place of the first id that repeats an earlier one; -1 if all differ. Empty ids don't count. */
function placeOfTwin(ids: unknown[]) {
  const earlier = new Set()
  return ids.findIndex((id) => {
    const isTwin = Boolean(id) && earlier.has(id)
    earlier.add(id)
    return isTwin
  })
}

const refuse = (at: number, why: string, status = 409) => {
  throw new Refusal(`操作被取消，第${at + 1}项${why}`, status)
}

export function refuseRepeatedLines(lines: Line[]) {
  const at = placeOfTwin(lines.map(({ sent, stored }) => stored?._id ?? sent[RECORD_KEY]))
  if (at >= 0) refuse(at, '重复', 422)
}

/** While the form was open, colleagues may have settled or changed the debts on its lines, or paid the pieces. */
export function refuseTaken(voucher: Voucher, lines: Line[], linesAfter: Doc[], items: Map<string, Doc>) {
  const { due = 'dueAmount' } = voucher
  const twin = placeOfTwin(lines.map(({ itemId: id }) => id))
  if (twin >= 0) refuse(twin, '重复')
  for (const [at, { sent, stored, itemId: id }] of lines.entries()) {
    const [item, settles] = [items.get(id), isPosted(linesAfter[at]!)]
    if (id && settles && !toNumber(linesAfter[at]!.amount)) refuse(at, '内容不完整', 422)
    // a line that names the same debt or pieces as before is checked only if it settles more now
    const namesSameItem = stored?.productId === id && (isPosted(stored) || !settles)
    const settlesMore =
      namesSameItem && toNumber(amountSettledBy(voucher, linesAfter[at]!)) > toNumber(amountSettledBy(voucher, stored))
    if (!id || (namesSameItem && (!item || !settlesMore))) continue
    if (!item) refuse(at, '已被删除')
    else if (!namesSameItem && !isOpen(item)) refuse(at, '已经被其它记录使用')
    else if (settles && toNumber(sent[SEEN_KEY]) !== toNumber(worthOf(item)))
      refuse(at, `的金额已改为${toNumber(worthOf(item))}${whichRecord(item)}`)
    else if (settles && toNumber(sent[SEEN_REST]) !== toNumber(item.rest))
      refuse(at, `的未结${due === 'quantity' ? '数量' : '额'}已改为${plain(leftOf(item, due))}${whichRecord(item)}`)
  }
}

/**
 * One partner's money can't settle another's debts. A stored line passes without this check if the user has changed
 * neither its debt nor the partner.
 */
export function refuseOtherPartners(
  { partnerField: field }: Voucher,
  lines: Line[],
  items: Map<string, Doc>,
  record: Doc,
  recordBefore?: Doc,
) {
  if (!field) return
  const isSame = recordBefore?.[field] === record[field]
  for (const [at, { stored, itemId: id }] of lines.entries()) {
    const item = items.get(id)
    const why = item && !(isSame && stored?.productId === id) && foreignTo(record[field], item, field)
    if (why) refuse(at, why)
  }
}
