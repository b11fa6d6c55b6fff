/** A record must not name records of another company. A user who works for both can easily mix up their forms. */
import { titleOf } from '#app/tables.ts'
import { grouped } from '#model/grouped.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { companyOf } from '#cloud/access/rules/policy.ts'
import { referredIds, referencesIn } from '#cloud/references.ts'
import { findOne, lockRows, Refusal, type Database } from '#cloud/store/index.ts'
import type { Write } from '#cloud/caller/writer.ts'

export const otherCompaniesOf = (me: Caller, gid: string) =>
  [...me.companies].flatMap(([id, { worksThere }]) => (worksThere && id !== gid ? [id] : []))

/**
 * Refuses ids from other companies in which the user works.
 * A column with `blocksDeletion` accepts only ids from the record's own company.
 */
export async function refuseForeignReferences(db: Database, me: Caller, tbname: string, records: Doc[]) {
  const companies = grouped(
    records.filter(({ gid }) => gid),
    ({ gid }) => gid,
  )
  for (const [gid, ownRecords] of companies) {
    const others = otherCompaniesOf(me, gid)
    for (const reference of referencesIn(tbname).filter(({ column }) => column.blocksDeletion || others.length)) {
      const { target, column } = reference
      const ids = [...new Set(ownRecords.flatMap((record) => referredIds(record, reference)))]
      const title = column.type === 'cardObj' ? titleOf(target) : column.title
      if (ids.length && (await findOne(db, target, { _id: { $in: ids }, gid: { $in: others } })))
        throw new Refusal(`${title}不属于本公司，请重新选择`, 409)
      // locks the named record, such as a worker's position: no colleague can delete it before this save is done
      if (column.blocksDeletion && (await lockRows(db, target, { _id: { $in: ids }, gid })).length < ids.length)
        throw new Refusal(`${title}已被删除，请重新选择`, 409)
    }
  }
}

/** Checks a change, which may come without the company's id. `rows` finds the records that the user may change. */
export async function refuseForeignReferencesInChange(
  { db, me, datar: { tbname, matchObj = {} } }: Write,
  rows: Filter,
  change: Doc,
) {
  if (!referencesIn(tbname).some((reference) => referredIds(change, reference).length)) return
  const { gid } = { ...(await findOne(db, tbname, { $and: [matchObj, rows] })), ...companyOf(matchObj) } as Doc
  await refuseForeignReferences(db, me, tbname, [{ ...change, gid }])
}
