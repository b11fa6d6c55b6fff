import { valuesOf } from './rules/own.ts'
import { policy, type Rule } from './rules/policy.ts'
import { membersOrOwner } from './rules/shared.ts'

/** A print job may be a payslip: members list only their own. A print terminal reads a job by the id in its order. */
const ownOrNamed: Rule = async (me, ask) => {
  const jobs = await membersOrOwner(me, ask)
  const named = valuesOf(ask.match._id) ?? []
  return typeof jobs === 'object' && { $and: [jobs, { $or: [{ uid: me.uid }, { _id: { $in: named } }] }] }
}

export default policy({ read: ownOrNamed, add: membersOrOwner, edit: ownOrNamed, remove: ownOrNamed })
