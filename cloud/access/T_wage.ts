import { either, namedByPosition, policy, position, rowsOf } from './rules/policy.ts'

/** Whoever sees what is paid sees by what. */
const whole = either(
  position(['T_wage'], 'look'),
  namedByPosition(({ wage_fid }) => [wage_fid]),
  position(['T_salary'], 'look'),
)

/** Whoever keeps the positions says by which scheme each is paid, and needs no more than its name. */
const byName = either(position(['T_position'], 'add'), position(['T_position'], 'edit'))
const NAME = ['_id', 'gid', 'name', 'type', 'register_date', 'up_time']

export default policy({
  async view(me, ask) {
    const clear = rowsOf(await whole(me, ask))
    const veils = (await byName(me, ask)) ? [{ fields: NAME, isRest: true, clear }] : []
    return { rows: rowsOf(await either(whole, byName)(me, ask)), veils }
  },
})
