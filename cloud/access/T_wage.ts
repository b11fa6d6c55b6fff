import { either, namedByPosition, policy, position, filterOf } from './rules/policy.ts'

/** A worker sees his own wage scheme; a user who may look at the schemes or at the pay runs sees all of them. */
const seesWhole = either(
  position(['T_wage'], 'look'),
  namedByPosition(({ wage_fid }) => [wage_fid]),
  position(['T_salary'], 'look'),
)

/** A user who adds or edits positions chooses a wage scheme for each: so he sees the names of the schemes. */
const seesNames = either(position(['T_position'], 'add'), position(['T_position'], 'edit'))
const NAMES = ['_id', 'gid', 'name', 'type', 'register_date', 'up_time']

export default policy({
  async view(me, ask) {
    const shownOn = filterOf(await seesWhole(me, ask))
    const hiddenFields = (await seesNames(me, ask)) ? [{ allExcept: NAMES, shownOn }] : []
    return { rows: filterOf(await either(seesWhole, seesNames)(me, ask)), hiddenFields }
  },
})
