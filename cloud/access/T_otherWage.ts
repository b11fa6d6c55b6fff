import { isId } from '#model/rights.ts'
import { find } from '#cloud/store/index.ts'
import { namedByPosition, policy } from './rules/policy.ts'

export default policy({
  readsToo: namedByPosition(async ({ gid, wage_fid: sid }, db) =>
    isId(sid)
      ? (await find(db, 'T_wageDetail', { gid, sid }, { fields: ['productId'] })).map((line) => line.productId)
      : [],
  ),
})
