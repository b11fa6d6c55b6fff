/** Whether leave, a loan or a claim is granted says whoever answers requests, and not whoever makes them. */
import type { Doc } from '#model/request.ts'
import { hasRight } from '#cloud/access/rules/policy.ts'
import type { Caller } from '#cloud/caller/caller.ts'

/** Its own rights refuse an answer that is none of one's business. */
const ANSWERS = 'T_audit'
const OPEN = '0'

interface Place {
  tbname: unknown
  gid: unknown
  isNew: boolean
}

export function withoutVerdict(me: Caller, { tbname, gid, isNew }: Place, record: Doc): Doc {
  const { audit, ...asked } = record
  if (!audit || String(audit) === OPEN || tbname === ANSWERS) return record
  const company = me.companies.get(String(gid))
  if (company && (['add', 'edit'] as const).some((right) => hasRight(company, ANSWERS, right))) return record
  return isNew ? { ...asked, audit: OPEN } : asked
}
