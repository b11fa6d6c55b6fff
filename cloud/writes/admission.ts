/** Refuses a write that is too large, or to which a user has no right. For vouchers saved by a form see `clerk.ts`. */
import { lateSaveKeys, SEEN_FIELDS, type Doc } from '#model/request.ts'
import { companyOf, type Policy } from '#cloud/access/rules/policy.ts'
import type { Write } from '#cloud/caller/writer.ts'
import { Refusal, refuseLong } from '#cloud/store/index.ts'

/** The most records that one request can add. Other users wait while the server stores them. */
const MOST_ADDED = 20_000

export async function refuseUnlessAllowed(policy: Policy, write: Write) {
  const records: Doc[] = [write.datar.contentObj ?? {}].flat()
  if (!(await mayWrite(policy, write, records[0] ?? {}))) throw new Refusal('权限不足')
  if (records.length > MOST_ADDED) throw new Refusal(`一次最多添加${MOST_ADDED}条记录`, 413)
  // a long change keeps the server busy; the old values that the form sends along are not stored, and do not count
  if (write.datar.M_action !== 'TianJia') refuseLong({ ...records[0], [SEEN_FIELDS]: '' })
}

/** Of several new records only the first is checked here; `ordinary.ts` checks each one before it stores it. */
async function mayWrite({ add, edit, remove }: Policy, { db, me, datar }: Write, record: Doc) {
  const { M_action, matchObj: match = {} } = datar
  if (M_action === 'TianJia')
    return add(me, { db, match: {}, gid: typeof record.gid === 'string' ? record.gid : '', record })
  const ask = { db, match, ...companyOf(match), record }
  if (await (M_action === 'ShanChu' ? remove : edit)(me, ask)) return true
  // the right to add is enough to correct a record if the answer to its save got lost
  return M_action === 'XiuGai' && lateSaveKeys(record).length > 0 && add(me, ask)
}
