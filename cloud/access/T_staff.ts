import { short } from './rules/own.ts'
import { policy } from './rules/policy.ts'

/** Everybody reads his own staff record, and what hangs on it: position, wage scheme with its items, shifts. */
export default policy({ readsToo: (me) => ({ name_fid: me.uid }), ...short })
