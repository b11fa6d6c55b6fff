import { namedByPosition, policy } from './rules/policy.ts'

/** A worker reads the lines of the wage scheme by which he is paid. */
export default policy({ readsToo: namedByPosition((position) => [position.wage_fid], 'sid') })
