import { among, policy } from './rules/policy.ts'

export default policy({ readsToo: (me) => among(me.positions.flatMap((one) => one.attendance_fids)) })
