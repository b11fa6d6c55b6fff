import { policy, type Rule } from './rules/policy.ts'
import { membersOrOwner } from './rules/shared.ts'

/** All members print on a company's terminals. Only the user who has registered one changes or deletes it. */
const ownTerminals: Rule = async (me, ask) => {
  const terminals = await membersOrOwner(me, ask)
  return typeof terminals === 'object' && { $and: [terminals, { uid: me.uid }] }
}

export default policy({ read: membersOrOwner, add: membersOrOwner, edit: ownTerminals, remove: ownTerminals })
