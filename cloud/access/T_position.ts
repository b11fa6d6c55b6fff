import { short } from './rules/own.ts'
import { namedByPosition, policy } from './rules/policy.ts'

export default policy({ readsToo: namedByPosition((position) => [position._id]), ...short })
