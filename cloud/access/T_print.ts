import { valuesOf } from './rules/own.ts'
import { policy, type Rule } from './rules/policy.ts'
import { ours } from './rules/shared.ts'

/**
 * What was printed may be somebody's pay: another's job is found only by its id, which its terminal is told. The rows
 * themselves say so, since a request may join them to one another.
 */
const ownOrNamed: Rule = async (me, ask) => {
  const jobs = await ours(me, ask)
  const named = valuesOf(ask.match._id) ?? []
  return typeof jobs === 'object' && { $and: [jobs, { $or: [{ uid: me.uid }, { _id: { $in: named } }] }] }
}

export default policy({ read: ownOrNamed, add: ours, edit: ownOrNamed, remove: ownOrNamed })
