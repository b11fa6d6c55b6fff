import { policy, type Rule } from './rules/policy.ts'
import { ours } from './rules/shared.ts'

/** All members print on a company's terminals. Only the user who has registered one changes or deletes it. */
const ownAmongOurs: Rule = async (me, ask) => {
  const terminals = await ours(me, ask)
  return typeof terminals === 'object' && { $and: [terminals, { uid: me.uid }] }
}

export default policy({ read: ours, add: ours, edit: ownAmongOurs, remove: ownAmongOurs })
