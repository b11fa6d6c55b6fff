/** Tells `posting/` what the user of a voucher may do and see, and adds the goods and approvals that a save needs. */
import { policyOf, viewsOf } from '#cloud/access/index.ts'
import type { Clerk } from '#cloud/posting/clerk.ts'
import { Refusal, type Database } from '#cloud/store/index.ts'
import { askApproval, reopen } from './approval.ts'
import { ordinaryWrites } from './ordinary.ts'
import type { Write } from '#cloud/caller/writer.ts'
import { otherCompaniesOf, refuseForeignReferences } from './foreign-references.ts'

/**
 * The voucher's `gid` is fixed here for all methods. They work through `tx`, so goods and
 * approvals are written over the same handle as the voucher that needs them.
 */
export const clerkFor = (
  tx: Database,
  { me, address, settings }: Pick<Write, 'me' | 'address' | 'settings'>,
  gid: string,
): Clerk => ({
  uid: me.uid,
  gid,
  address,
  otherCompanies: otherCompaniesOf(me, gid),
  async requireRight(right, tbname, record) {
    // An empty `uid` or `gid` refuses before the policy is asked. A policy may also answer with a
    // filter, which is passed on, while true becomes the filter `{}`.
    const answer = me.uid && gid && (await policyOf(tbname)[right](me, { db: tx, match: { gid }, gid, record }))
    if (!answer) throw new Refusal('权限不足')
    return answer === true ? {} : answer
  },
  async sees(tbname) {
    const datar = { tbname, M_action: 'ChaXun' as const, matchObj: { gid } }
    const { rows, hiddenFields = [] } = await viewsOf(tx, me, datar)(tbname)
    // records on which no field is hidden from the user
    const conditions = [rows, ...hiddenFields.map(({ shownOn }) => shownOn)]
    // A single false, be it `rows` or one field's `shownOn`, makes the whole answer false.
    return conditions.every((one) => one !== false) && { $and: conditions }
  },
  refuseIdsOfOtherCompanies: (tbname, records) =>
    refuseForeignReferences(
      tx,
      me,
      tbname,
      records.map((record) => ({ ...record, gid })),
    ),
  async addGoods(tbname, records) {
    // `gid` comes last, so it replaces a company that the record itself names.
    const contentObj = records.map((record) => ({ ...record, gid }))
    const write = { db: tx, me, address, settings, datar: { tbname, M_action: 'TianJia' as const, contentObj } }
    return (await ordinaryWrites.TianJia(policyOf(tbname), write)).ids!
  },
  askApproval: (tbname, _id) => askApproval({ db: tx, me, address }, tbname, _id),
  // `reopen` compares `before` with what is stored now, so this belongs after the save's own
  // write.
  askApprovalAgain: (tbname, before) => reopen({ db: tx, me }, tbname, [before]),
})
