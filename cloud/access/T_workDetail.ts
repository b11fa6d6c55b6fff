import { find } from '#cloud/store/index.ts'
import { among, policy } from './rules/policy.ts'

/** A worker sees the lines of his newest piece work, of so many records at most. */
const MOST_RECORDS = 1000

export default policy({
  async readsToo({ staff }, { db }) {
    const own = among(staff, 'supplier_fid')
    const works =
      typeof own === 'object' ? await find(db, 'T_work', own, { fields: ['_id'], pageSize: MOST_RECORDS }) : []
    return among(
      works.map(({ _id }) => _id),
      'sid',
    )
  },
})
