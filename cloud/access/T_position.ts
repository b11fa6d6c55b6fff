import { MOST_SHIFTS } from '#model/staff.ts'
import { Refusal } from '#cloud/store/index.ts'
import { limitedRecordSize } from './rules/own.ts'
import { namedByPosition, policy } from './rules/policy.ts'

/** A worker reads his own position, even if it does not let him look at positions. */
export default policy({
  readsToo: namedByPosition((position) => [position._id]),
  ...limitedRecordSize,
  check(me, ask) {
    limitedRecordSize.check(me, ask)
    if ([ask.record.attendance_fids].flat().length > MOST_SHIFTS)
      throw new Refusal(`一个职位最多选择${MOST_SHIFTS}个班次`, 413)
  },
})
