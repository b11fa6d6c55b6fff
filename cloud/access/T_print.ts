import { valuesOf } from './rules/own.ts'
import { policy, type Rule } from './rules/policy.ts'
import { membersOrOwner } from './rules/shared.ts'

/**
 * A member can list only his own print jobs, since those of colleagues may be payslips. He can read any job by its id:
 * this is how a print terminal gets the jobs of all members.
 */
const ownOrNamed: Rule = async (me, ask) => {
  const jobs = await membersOrOwner(me, ask)
  const named = valuesOf(ask.match._id) ?? []
  return typeof jobs === 'object' && { $and: [jobs, { $or: [{ uid: me.uid }, { _id: { $in: named } }] }] }
}

export default policy({ read: ownOrNamed, add: membersOrOwner, edit: ownOrNamed, remove: ownOrNamed })
