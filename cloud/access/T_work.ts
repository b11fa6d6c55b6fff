import { among, policy } from './rules/policy.ts'

/** A worker sees what he is paid for his own piece work. */
export default policy({ readsToo: ({ staff }) => among(staff, 'supplier_fid') })
