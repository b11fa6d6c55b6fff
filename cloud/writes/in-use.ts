/** Before a user deletes records, he reads how many other records refer to them, or why he can't delete them. */
import { placeOf, places } from '#app/tables.ts'
import { toNumber } from '#model/amount.ts'
import { monthOf } from '#model/attendance.ts'
import { isEmptyFilter, type Doc, type Filter } from '#model/request.ts'
import { payRunsForWork, payRunTable } from '#cloud/posting/pay-runs.ts'
import { voucherOf, vouchers } from '#cloud/posting/vouchers.ts'
import { referredIds, referencesTo, type Reference } from '#cloud/references.ts'
import { count, find, findOne, lockRows, Refusal } from '#cloud/store/index.ts'
import { IN_USE, nameIfSeveral, targetsOf } from './targets.ts'
import type { Write } from '#cloud/caller/writer.ts'

export async function usesOf(write: Write) {
  const { db, datar } = write
  const uses: { title: string; count: number }[] = []
  const references = referencesTo(datar.tbname)
  const toDelete = references.length
    ? await find(db, datar.tbname, await targetsOf(write), { fields: ['_id', 'gid'] })
    : []
  for (const reference of references) {
    const total = await count(db, reference.tbname, recordsNaming(toDelete, reference))
    if (total) uses.push({ title: reference.title, count: total })
  }
  const runs = voucherOf(write.datar.tbname)?.isPieceWork ? await countPayRuns(write) : 0
  return runs ? [...uses, { title: payRunTable.title, count: runs }] : uses
}

/**
 * Piece work that was paid, deleted and entered again is paid a second time. So before the user deletes piece work, he
 * reads how many pay runs there are for its month.
 */
async function countPayRuns(write: Write) {
  const work = await find(write.db, write.datar.tbname, await targetsOf(write), { fields: ['gid', 'register_date'] })
  const months = new Map(work.map((one) => [`${one.gid} ${monthOf(toNumber(one.register_date)).start}`, one]))
  let count = 0
  for (const one of months.values()) count += (await payRunsForWork(write.db, one)).length
  return count
}

/** Refuses to delete positions with workers, companies in use, and people whom other records name. */
export async function refuseInUse(write: Write) {
  const { db, datar } = write
  const { tbname, matchObj } = datar
  if (isEmptyFilter(matchObj)) return
  if (placeOf(tbname)?.data.rowsOf === 'companies') await refuseCompanyInUse(write)
  const blocking = referencesTo(tbname).filter(({ preventsDeletion }) => preventsDeletion)
  // If a colleague hires a worker for a position that is being deleted, his save waits, and is then refused.
  const toDelete = blocking.length ? await lockRows(db, tbname, await targetsOf(write)) : []
  if (!toDelete.length) return
  for (const reference of blocking) {
    const { column } = reference
    const total = await count(db, reference.tbname, recordsNaming(toDelete, reference))
    if (total && column.blocksDeletion) throw new Refusal(withCount(column.blocksDeletion, total), 409)
    if (!total) continue
    const ids = referredIds((await findOne(db, reference.tbname, recordsNaming(toDelete, reference))) ?? {}, reference)
    const namedRecord = toDelete.find(({ _id }) => ids.includes(_id))
    throw new Refusal(nameIfSeveral(toDelete, namedRecord ?? {}) + IN_USE + placeOf(tbname)!.data.keptInUse, 409)
  }
}

/**
 * Finds the records that refer to `records`. Only those of the same company count, since users of another company can
 * write any id into records of their own.
 */
const recordsNaming = (records: Doc[], { among, field }: Reference): Filter => ({
  gid: { $in: [...new Set(records.map(({ gid }) => gid))] },
  ...among,
  [field]: { $in: records.map(({ _id }) => _id) },
})

const withCount = (words: string, count: number) => words.replace('N', String(count))

/** Records of these tables prove that a company is in use. Those of wage schemes (`withoutPartner`) don't. */
const proofs = new Map([
  ...places.flatMap(({ data }) =>
    data.blocksCompanyDeletion ? [[data.tbname, data.blocksCompanyDeletion] as const] : [],
  ),
  ...vouchers.flatMap(({ tbname, title, withoutPartner }) =>
    withoutPartner ? [] : [[tbname, `N条${title}`] as const],
  ),
])

/** A founder may delete a company without workers, goods and vouchers: his own staff record is no hindrance. */
async function refuseCompanyInUse(write: Write) {
  const companies = await find(write.db, write.datar.tbname, await targetsOf(write), { fields: ['_id', 'uid'] })
  for (const { _id: gid, uid } of companies) {
    const found: string[] = []
    for (const [tbname, words] of proofs) {
      const total = await count(write.db, tbname, { gid, name_fid: { $ne: uid } })
      if (total) found.push(withCount(words, total))
    }
    if (found.length) throw new Refusal(`${IN_USE}有${found.join('、')}`, 409)
  }
}
