/*
 * One combined rule decides on adding, editing and removing colours, while reading asks
 * `companiesWhere` with a condition that always holds.
 */
import { companiesWhere, creator, either, member, policy, type Rule } from './rules/policy.ts'

const administrator: Rule = (me, ask) => me.isAdministrator && member(me, ask)
const keeper = either(creator, administrator)

export default policy({ read: companiesWhere(() => true), add: keeper, edit: keeper, remove: keeper })
