import { either, namedByPosition, policy, position } from './rules/policy.ts'

/** Whoever sees what is paid sees by what. */
export default policy({
  readsToo: either(
    namedByPosition(({ wage_fid }) => [wage_fid]),
    position(['T_salary'], 'look'),
  ),
})
