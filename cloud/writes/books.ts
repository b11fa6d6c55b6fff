/** What ordinary writes may not do, so that nothing gets round the posting. */
import { hasQuantities, SAVE_KEY } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { companyOf } from '#cloud/access/rules/policy.ts'
import { removeVoucher } from '#cloud/posting/remove.ts'
import { POSTED } from '#cloud/posting/stock.ts'
import { voucherOf, vouchers } from '#cloud/posting/vouchers.ts'
import { newId } from '#cloud/store/ids.ts'
import { count, find, isEmptyFilter, Refusal, valuesInUse, type Database } from '#cloud/store/index.ts'
import { clerkFor } from './clerk.ts'
import type { Write, Writer, Writers } from './writer.ts'

export function writesBesidePosting(tbname: string): Writers | undefined {
  if (voucherOf(tbname)) return { XiuGai: tellForms, ShanChu: takeBack }
  const isPosted = vouchers.some(({ lineTable, lineColumns }) => lineTable === tbname && hasQuantities(lineColumns))
  return isPosted ? { XiuGai: exceptNamed, ShanChu: unlessPosted } : undefined
}

/** Forms that have the voucher open must not write over the change. */
const tellForms: Writer = (write, ordinarily) => {
  const contentObj = { ...write.datar.contentObj, [SAVE_KEY]: newId() }
  return ordinarily({ ...write, datar: { ...write.datar, contentObj } })
}

/** Whoever deletes a voucher deletes its lines too, and takes back what they have moved. */
const takeBack: Writer = async (write, ordinarily) => {
  const { db, datar } = write
  const records = await doomed(write)
  for (const { _id, gid } of records) await removeVoucher(db, voucherOf(datar.tbname)!, _id, clerkFor(db, write, gid))
  return records.length ? { affectedDocs: records.length } : ordinarily(write)
}

/** The records that the caller would delete. */
async function doomed({ db, me, datar: { tbname, matchObj = {} } }: Write): Promise<Doc[]> {
  const rows = await policyOf(tbname).remove(me, { db, match: matchObj, ...companyOf(matchObj) })
  if (!rows || isEmptyFilter(matchObj)) return []
  return find(db, tbname, { $and: [matchObj, rows === true ? {} : rows] })
}

/** What a line names changes with its voucher only, which takes back what was posted there. */
const exceptNamed: Writer = (write, ordinarily) => {
  const contentObj: Doc = { ...write.datar.contentObj }
  delete contentObj.productId
  return ordinarily({ ...write, datar: { ...write.datar, contentObj } })
}

const unlessPosted: Writer = async (write, ordinarily) => {
  const { db, datar } = write
  if (await count(db, datar.tbname, { ...datar.matchObj, ...POSTED }))
    throw new Refusal('不能删除已经保存过的项。', 409)
  return ordinarily(write)
}

const IN_USE = '不能删除已经被使用的记录，'

/** A company goes only while it has no vouchers, a contact only while no voucher names him. */
export const unlessInBooks: Writer = async (write, ordinarily) => {
  const { db, datar } = write
  const ids = (await doomed(write)).map(({ _id }) => _id)
  if (ids.length && (await isInBooks(db, datar.tbname, ids))) throw new Refusal(IN_USE, 409)
  return ordinarily(write)
}

async function isInBooks(db: Database, tbname: string, ids: string[]) {
  for (const { tbname: table, columns, withoutPartner } of vouchers) {
    const [partner] = columns
    const field =
      tbname === 'T_group' ? !withoutPartner && 'gid' : partner!.selTbname === tbname && `${partner!.id}_fid`
    if (field && (await valuesInUse(db, table, field, ids)).length) return true
  }
  return false
}
