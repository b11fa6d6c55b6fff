import { valuesOf } from './rules/own.ts'
import { either, member, ownWithoutCompany, policy, type Rule } from './rules/policy.ts'

const ours = either(member, ownWithoutCompany)

/** What was printed may be somebody's pay: another's job is found only by its id, which its terminal is told. */
const ownOrNamed: Rule = async (me, ask) => {
  const jobs = await ours(me, ask)
  return typeof jobs === 'object' && !valuesOf(ask.match._id) ? { $and: [jobs, { uid: me.uid }] } : jobs
}

export default policy({ read: ownOrNamed, add: ours, edit: ownOrNamed, remove: ownOrNamed })
