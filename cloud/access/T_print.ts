import { valuesOf } from './rules/own.ts'
import { policy, type Rule } from './rules/policy.ts'
import { membersOrOwner } from './rules/shared.ts'

/** Members list only their own print jobs: others may be payslips. A terminal reads any job whose id it was sent. */
const ownOrNamed: Rule = async (me, ask) => {
  const jobs = await membersOrOwner(me, ask)
  const named = valuesOf(ask.match._id) ?? []
  return typeof jobs === 'object' && { $and: [jobs, { $or: [{ uid: me.uid }, { _id: { $in: named } }] }] }
}

export default policy({ read: ownOrNamed, add: membersOrOwner, edit: ownOrNamed, remove: ownOrNamed })
