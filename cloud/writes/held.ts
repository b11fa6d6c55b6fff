/** What hangs on records that somebody is about to delete: some are held by it, of the rest he is told first. */
import { placeOf, places } from '#app/tables.ts'
import { toNumber } from '#model/amount.ts'
import { monthOf } from '#model/attendance.ts'
import { isEmptyFilter, type Filter } from '#model/request.ts'
import { companyOf } from '#cloud/access/rules/policy.ts'
import { runsWith, wages } from '#cloud/posting/settled.ts'
import { voucherOf } from '#cloud/posting/vouchers.ts'
import { referencesTo, type Reference } from '#cloud/references.ts'
import { count, find, lockRows, Refusal } from '#cloud/store/index.ts'
import { meant } from './meant.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** How many records name some of the doomed ones, or have counted them, by the table's name. */
export async function usesOf(write: Write) {
  const uses: { title: string; count: number }[] = []
  for (const reference of referencesTo(write.datar.tbname)) {
    const count = await countOf(write, reference)
    if (count) uses.push({ title: reference.title, count })
  }
  const runs = voucherOf(write.datar.tbname)?.isPieceWork ? await runsWithDoomed(write) : 0
  return runs ? [...uses, { title: wages.title, count: runs }] : uses
}

/** Piece work that is gone is entered again, and paid again: its goods are free for it. */
async function runsWithDoomed(write: Write) {
  const work = await find(write.db, write.datar.tbname, await meant(write), { fields: ['gid', 'register_date'] })
  const months = new Map(work.map((one) => [`${one.gid} ${monthOf(toNumber(one.register_date)).start}`, one]))
  let count = 0
  for (const one of months.values()) count += (await runsWith(write.db, one)).length
  return count
}

/** Whoever works by a record, or in a company, does not lose it. */
export async function refuseHeld(write: Write) {
  const { tbname, matchObj } = write.datar
  if (isEmptyFilter(matchObj)) return
  if (placeOf(tbname)?.data.rowsOf === 'companies') await refuseInhabited(write)
  const holding = referencesTo(tbname).filter(({ column }) => column.holds)
  // whoever names one of them at this moment has come before or waits, and finds it gone
  if (holding.length) await lockRows(write.db, tbname, await meant(write))
  for (const reference of holding) {
    const count = await countOf(write, reference)
    if (count) throw new Refusal(`${count}${reference.column.holds}`, 409)
  }
}

async function countOf(write: Write, { tbname, field, among }: Reference) {
  const { db, me, datar } = write
  const { gid = { $in: [...me.companies.keys()] } } = companyOf(datar.matchObj)
  const doomed: Filter = { $refersTo: { tbname: datar.tbname, matchObj: await meant(write) } }
  return count(db, tbname, { gid, ...among, [field]: doomed })
}

const proofs = [...new Map(places.flatMap(({ data }) => (data.provesUse ? [[data.tbname, data.provesUse]] : [])))]

/** A founder who only tried something out may delete his company; himself he has entered there first. */
async function refuseInhabited(write: Write) {
  const companies = await find(write.db, write.datar.tbname, await meant(write), { fields: ['_id', 'uid'] })
  for (const { _id: gid, uid } of companies) {
    const found: string[] = []
    for (const [tbname, words] of proofs) {
      const total = await count(write.db, tbname, { gid, name_fid: { $ne: uid } })
      if (total) found.push(`${total}${words}`)
    }
    if (found.length) throw new Refusal(`不能删除已经被使用的记录，有${found.join('、')}`, 409)
  }
}
