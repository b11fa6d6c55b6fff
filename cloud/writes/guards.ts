/**
 * Keeps stocks and debts right when users change goods, vouchers or lines outside the form of a voucher, for example in
 * a spreadsheet.
 */
import { toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { COUNTED_AT, hasQuantities, POSTED } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { lockVouchers, removeVoucher } from '#cloud/posting/remove.ts'
import { partnerOf, lineTablesOn, voucherOf, vouchers } from '#cloud/posting/vouchers.ts'
import { findOne, Refusal } from '#cloud/store/index.ts'
import { clerkFor } from './clerk.ts'
import { recordsToDelete, IN_USE, targetsOf } from './targets.ts'
import { contentOf } from './ordinary.ts'
import { FIGURES, newSaveKey, withSumsOfLines, updateVoucherSums } from './voucher-sums.ts'
import { wrap, type Write, type Writer, type Writers } from '#cloud/caller/writer.ts'

const USED = { used: 1 }

export function guardsFor(tbname: string): Writers | undefined {
  const voucher = voucherOf(tbname)
  if (voucher) {
    const fixedOnceUsed = ['amount', 'dueAmount', partnerOf(voucher)]
    const change = refuseTouching(
      (write) => recordsChanging(write, fixedOnceUsed, USED),
      '本条记录已经被使用，不能修改。',
    )
    return {
      XiuGai: wrap(withSumsOfLines, wrap(outdateForms, change)),
      ShanChu: deleteVouchers,
      MoRen: ignoringFields([...fixedOnceUsed, 'discount']),
    }
  }
  const owner = vouchers.find(({ lineTable }) => lineTable === tbname)
  if (owner && hasQuantities(owner.lineColumns)) {
    // only a save of the whole voucher can change a line's goods and correct their stocks
    const [named, fixedOncePosted] = [['productId', 'sid'], ['quantity']]
    const change = refuseTouching(
      (write) => recordsChanging(write, fixedOncePosted, POSTED),
      '不能修改已经保存过的项。',
    )
    return {
      TianJia: updateVoucherSums,
      XiuGai: wrap(updateVoucherSums, wrap(ignoringFields(named), change)),
      ShanChu: wrap(
        updateVoucherSums,
        // a worker may have been paid for a line that was never posted
        refuseTouching(() => ({ $or: [POSTED, USED] }), '不能删除已经保存过的项。'),
      ),
      MoRen: ignoringFields([...named, ...FIGURES]),
    }
  }
  if (owner)
    return {
      TianJia: updateVoucherSums,
      XiuGai: wrap(updateVoucherSums, ignoringFields(['sid'])),
      ShanChu: updateVoucherSums,
    }
  return lineTablesOn(tbname).length
    ? { XiuGai: stampCountTime, ShanChu: refuseTouching(() => USED, IN_USE) }
    : undefined
}

/** Refuses a write that would touch certain records, such as posted lines. */
const refuseTouching =
  (fixed: (write: Write) => Filter | undefined, refusal: string): Writer =>
  async (write, writeAsUsual) => {
    const except = fixed(write)
    const reply = await writeAsUsual({ ...write, except })
    // this check comes after the write, since a colleague can post a line while the write runs
    if (except && (await findOne(write.db, write.datar.tbname, { $and: [await targetsOf(write), except] })))
      throw new Refusal(refusal, 409)
    return reply
  }

/** Finds the records in which one of the fields would get another value. */
function recordsChanging({ datar }: Write, fields: string[], among: Filter): Filter | undefined {
  const content = (datar.contentObj ?? {}) as Doc
  const newValues = { ...content, ...content.$push }
  const changes = fields
    .filter((field) => field in newValues)
    .map((field) => ({ [field]: { $nin: [newValues[field] ?? null, toNumber(newValues[field])] } }))
  return changes.length ? { $and: [among, { $or: changes }] } : undefined
}

const ignoringFields =
  (fields: string[]): Writer =>
  (write, writeAsUsual) => {
    const withoutFields = (content: Doc): Doc =>
      Object.fromEntries(Object.entries(content).filter(([field]) => !fields.includes(field)))
    const { $push, ...content } = contentOf(write.datar.contentObj)
    const contentObj = { ...withoutFields(content), ...($push && { $push: withoutFields(contentOf($push)) }) }
    return writeAsUsual({ ...write, datar: { ...write.datar, contentObj } })
  }

const outdateForms: Writer = (write, writeAsUsual) => {
  const contentObj = { ...contentOf(write.datar.contentObj), ...newSaveKey() }
  return writeAsUsual({ ...write, datar: { ...write.datar, contentObj } })
}

/** Stores the time when a stock was typed. A user who then corrects an older delivery is asked to check the stock. */
const stampCountTime: Writer = (write, writeAsUsual) => {
  const { [COUNTED_AT]: _, ...content } = contentOf(write.datar.contentObj)
  const contentObj = 'existCount' in content ? { ...content, [COUNTED_AT]: now() } : content
  return writeAsUsual({ ...write, datar: { ...write.datar, contentObj } })
}

/** Deleting a voucher takes as long as saving one, and colleagues wait meanwhile. */
const MOST_DELETED = 100

/** Deletes vouchers with their lines, and undoes what they have changed in stocks and debts. */
const deleteVouchers: Writer = async (write, writeAsUsual) => {
  const { db, datar } = write
  const records = await recordsToDelete(write)
  if (records.length > MOST_DELETED) throw new Refusal(`一次最多删除${MOST_DELETED}条记录`, 413)
  const voucher = voucherOf(datar.tbname)!
  if (records.length > 1) await lockVouchers(db, voucher, records)
  for (const { _id, gid } of records) await removeVoucher(db, voucher, _id, clerkFor(db, write, gid))
  return records.length ? { affectedDocs: records.length } : writeAsUsual(write)
}
