/** Decides who may read and write which records of a table, by its description or by its file in this folder. */
import type { Datar } from '#model/request.ts'
import { Refusal, type Database, type View, type ViewOf } from '#cloud/store/index.ts'
import { VISITOR, type Caller } from '#cloud/caller/caller.ts'
import { hiddenFieldsFor } from './rules/closed.ts'
import { companyOf, either, filterOf, type Policy } from './rules/policy.ts'
import { CLOSED, usualPolicy } from './rules/usual.ts'
import { viewByLink } from './rules/visit.ts'

const differences = import.meta.glob<Partial<Policy>>(['./*.ts', '!./index.ts', '!./*.test.ts'], {
  eager: true,
  import: 'default',
})

/** The collections whose rights have a file in this folder. Some of them have no `data.ts`. */
export const specialCollections = Object.keys(differences).map((file) => file.slice('./'.length, -'.ts'.length))

const policies = new Map<string, Policy>()

export function policyOf(tbname: string): Policy {
  const known = policies.get(tbname)
  if (known) return known
  const [usual, differs] = [usualPolicy(tbname), differences[`./${tbname}.ts`]]
  if (!usual && !differs) throw new Refusal(`没有数据表：${tbname}`, 400)
  const policy = { ...CLOSED, ...usual, ...differs }
  if (policy.readsToo) policy.read = either(policy.read, policy.readsToo)
  policies.set(tbname, policy)
  return policy
}

/**
 * Tells which records and fields the caller sees in each table. `network` is where his request comes from: the server
 * limits how often the sign-in pages look up accounts from one network.
 */
export function viewsOf(db: Database, me: Caller, { tbname: main, matchObj = {} }: Datar, network = ''): ViewOf {
  return async (tbname): Promise<View> => {
    const policy = policyOf(tbname)
    const isJoined = tbname !== main
    const ask = { db, match: isJoined ? {} : matchObj, isJoined, network, ...companyOf(matchObj) }
    const shared = me.share ? await viewByLink(db, me.share, tbname) : undefined
    if (shared) {
      // `register_ip` is the network address of the user who wrote the record: visitors do not see it
      const usual: Partial<View> = (await policy.view?.(LINK_VISITOR, { db, match: {} })) ?? {}
      const shows = (field: string) =>
        field !== 'register_ip' && [usual, shared].every((view) => view.shows?.(field) ?? true)
      return { ...usual, ...shared, shows }
    }
    if (policy.view) return policy.view(me, ask)
    const rows = filterOf(await (me.uid ? policy.read : policy.visitors)(me, ask))
    return { rows, ...(await hiddenFieldsFor(tbname, policy, me, ask)) }
  }
}

/** A link to a user shows his name and picture, but not his phone number. The trial account sees the same fields. */
const LINK_VISITOR: Caller = { ...VISITOR, uid: '-', isTrial: true }
