import { isId } from '#model/rights.ts'
import { find } from '#cloud/store/index.ts'
import { either, namedByPosition, policy, position } from './rules/policy.ts'

const ownItems = namedByPosition(async ({ gid, wage_fid: sid }, db) =>
  isId(sid)
    ? (await find(db, 'T_wageDetail', { gid, sid }, { fields: ['productId'] })).map((line) => line.productId)
    : [],
)

/** Wage schemes consist of the items in this table: a user who may look at the schemes also reads the items. */
export default policy({ readsToo: either(ownItems, position(['T_wage'], 'look')) })
