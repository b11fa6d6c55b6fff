/** Whether leave, a loan or a claim is granted says whoever answers requests, and not whoever makes them. */
import type { Doc } from '#model/request.ts'
import { hasRight } from '#cloud/access/rules/policy.ts'
import type { Caller } from '#cloud/caller/caller.ts'

/** Its own rights refuse an answer that is none of one's business. */
export const ANSWERS = 'T_audit'

export const PENDING = '0'

export function mayAnswer(me: Caller, gid: string): boolean {
  const company = me.companies.get(gid)
  return Boolean(company && (['add', 'edit'] as const).some((right) => hasRight(company, ANSWERS, right)))
}

/** Without the verdict, which stays what it is: a form that was opened before knows an old one. */
export function withoutVerdict(me: Caller, { tbname, gid }: Doc, record: Doc): Doc {
  if (tbname === ANSWERS || mayAnswer(me, gid)) return record
  const { audit: _verdict, $push, ...asked } = record
  return $push ? { ...asked, $push: withoutVerdict(me, { tbname, gid }, $push) } : asked
}
