import { limitedRecordSize } from './rules/own.ts'
import { policy } from './rules/policy.ts'

/** A worker reads his own staff record, whatever his position says. */
export default policy({ readsToo: (me) => ({ name_fid: me.uid }), ...limitedRecordSize })
