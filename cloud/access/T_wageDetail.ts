import { among, policy } from './rules/policy.ts'

export default policy({
  readsToo: (me) =>
    among(
      me.positions.map((one) => one.wage_fid),
      'sid',
    ),
})
