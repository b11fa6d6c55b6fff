/** Only users who may approve can grant leave, loans and claims. They can also grant their own. */
import type { Doc } from '#model/request.ts'
import { hasRight } from '#cloud/access/rules/policy.ts'
import type { Caller } from '#cloud/caller/caller.ts'

export const APPROVALS = 'T_audit'

export const PENDING = '0'

export function mayApprove(me: Caller, gid: string): boolean {
  const company = me.companies.get(gid)
  return Boolean(company && (['add', 'edit'] as const).some((right) => hasRight(company, APPROVALS, right)))
}

/** If the user may not approve, the verdict that his form sends is dropped, and the stored verdict stays. */
export function withoutVerdict(me: Caller, { tbname, gid }: Doc, record: Doc): Doc {
  if (tbname === APPROVALS || mayApprove(me, gid)) return record
  const { audit: _verdict, $push, ...asked } = record
  return $push ? { ...asked, $push: withoutVerdict(me, { tbname, gid }, $push) } : asked
}
