import { find } from '#cloud/store/index.ts'
import { among, policy } from './rules/policy.ts'

const NEWEST_RECORDS = 1000

/** A worker sees what he is paid for the lines of his newest piece work, whatever his position says. */
export default policy({
  async readsToo({ staff }, { db }) {
    const own = among(staff, 'supplier_fid')
    const works =
      typeof own === 'object' ? await find(db, 'T_work', own, { fields: ['_id'], pageSize: NEWEST_RECORDS }) : []
    return among(
      works.map(({ _id }) => _id),
      'sid',
    )
  },
})
