import { find } from '#cloud/store/index.ts'
import { among, policy } from './rules/policy.ts'

/** So many of his records somebody looks at. */
const NEWEST = 1000

export default policy({
  async readsToo({ staff }, { db }) {
    const own = among(staff, 'supplier_fid')
    const works = typeof own === 'object' ? await find(db, 'T_work', own, { fields: ['_id'], pageSize: NEWEST }) : []
    return among(
      works.map(({ _id }) => _id),
      'sid',
    )
  },
})
