import { short } from './rules/own.ts'
import { among, policy } from './rules/policy.ts'

export default policy({ readsToo: (me) => among(me.positions.map((one) => one._id)), check: short })
