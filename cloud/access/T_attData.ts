import { toNumber } from '#model/amount.ts'
import { Refusal } from '#cloud/store/index.ts'
import { policy } from './rules/policy.ts'

/** A punch without its time would count for nothing: it is refused. */
export default policy({
  check(_me, { match, record }) {
    const isNew = !Object.keys(match).length
    if ((isNew || 'attTime' in record) && !toNumber(record.attTime)) throw new Refusal('考勤时间不能为空', 409)
  },
})
