import { namedByPosition, policy } from './rules/policy.ts'

export default policy({ readsToo: namedByPosition((position) => [position.wage_fid]) })
