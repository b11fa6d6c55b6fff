/** Saves or deletes a voucher, such as a delivery, with its lines and the stocks and debts that they change. */
import { isRecord } from '#model/posting.ts'
import { linesOf } from '#model/voucher.ts'
import type { Call } from '#cloud/call.ts'
import { removeVoucher } from '#cloud/posting/remove.ts'
import { saveVoucher } from '#cloud/posting/save.ts'
import { voucherOf } from '#cloud/posting/vouchers.ts'
import { Refusal, refuseLong } from '#cloud/store/index.ts'
import { saveOrAnswer } from '#cloud/writes/lost-answers.ts'
import { clerkFor } from '#cloud/writes/clerk.ts'
import { withoutVerdict } from '#cloud/writes/verdict.ts'

export default async function setSave(call: Call) {
  const { tbname, mode, gid, record: sentRecord, saveKey, agreed } = call.body
  if (!call.me.uid) throw new Refusal('请先登陆!!!', 401)
  const voucher = isText(tbname) && voucherOf(tbname.trim())
  if (!voucher) throw new Refusal('没有明细表', 400)
  // Every user can ask whether his earlier save is stored (`asks`). If the save is stored, `saveVoucher` checks his
  // right before it answers.
  if (!call.body.asks) await refuseUnlessMay(call, voucher.tbname)
  if (!isRecord(sentRecord)) throw new Refusal('记录内容有误', 400)
  if (linesOf(sentRecord).length > MOST_LINES) throw new Refusal(`明细最多${MOST_LINES}项`, 413)
  if (![sentRecord, ...linesOf(sentRecord)].every(isSound)) throw new Refusal('记录内容有误', 400)
  for (const one of [{ ...sentRecord, detail: '' }, ...linesOf(sentRecord)]) refuseLong(one)
  const record = withoutVerdict(call.me, { tbname, gid }, sentRecord)
  const action = mode === 'delete' ? 'delete' : record._id ? 'change' : 'add'
  // `stored` is the id of the record, if a phone has lost the answer to an earlier save and asks for it
  return saveOrAnswer(call, action, voucher.tbname, async (tx, stored) => {
    const clerk = clerkFor(tx, call, isText(gid) ? gid : '')
    if (mode !== 'delete') {
      if (!isText(saveKey)) throw new Refusal('记录内容有误', 400)
      const save = { record, saveKey, agreed: Array.isArray(agreed) ? agreed : [], asks: Boolean(stored) }
      return saveVoucher(tx, voucher, save, clerk)
    }
    if (!record._id) throw new Refusal('记录内容有误', 400)
    const messages = await removeVoucher(tx, voucher, record._id, clerk)
    return { id: record._id, messages }
  })
}

/**
 * Refuses a save if the user may neither add nor edit. A user who may only add can still correct his own new record if
 * the answer to its save got lost.
 */
async function refuseUnlessMay(call: Call, tbname: string) {
  const { mode, gid } = call.body
  const { requireRight } = clerkFor(call.db, call, isText(gid) ? gid : '')
  if (mode === 'delete') await requireRight('remove', tbname)
  else await requireRight('edit', tbname).catch(() => requireRight('add', tbname))
}

/** Saving a voucher with this many lines takes a moment, in which other users wait. */
const MOST_LINES = 5_000

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '' && value.length <= 100
const isTextOrNothing = (value: unknown) => value === undefined || value === '' || isText(value)

const isSound = (one: unknown) => isRecord(one) && isTextOrNothing(one._id) && isTextOrNothing(one.form_key)
