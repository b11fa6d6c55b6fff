import { policy, type Rule } from './rules/policy.ts'
import { ours } from './rules/shared.ts'

/** What the company prints goes to its terminals: nobody takes another's out of the choice, or puts his own in its place. */
const ownAmongOurs: Rule = async (me, ask) => {
  const terminals = await ours(me, ask)
  return typeof terminals === 'object' && { $and: [terminals, { uid: me.uid }] }
}

export default policy({ read: ours, add: ours, edit: ownAmongOurs, remove: ownAmongOurs })
