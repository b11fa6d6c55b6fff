import { find } from '#cloud/store/index.ts'
import { among, policy } from './rules/policy.ts'

export default policy({
  async readsToo(me, { db }) {
    const schemes = among(
      me.positions.map((one) => one.wage_fid),
      'sid',
    )
    if (typeof schemes !== 'object') return false
    return among((await find(db, 'T_wageDetail', schemes)).map((line) => line.productId))
  },
})
