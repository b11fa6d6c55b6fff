/*
 * Decides how much of a company's record a caller gets: a filter that finds only his own companies
 * yields whole records, and a wider one yields any company, but with the listed fields only.
 */
import { rightsOf } from '#model/rights.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { among, everybody, owner, policy } from './rules/policy.ts'
import { findsOnlyOwn, limitedRecordSize, valuesOf } from './rules/own.ts'

const SHOWN_OF_OTHERS = new Set([
  '_id',
  'uid',
  'gid',
  'sid',
  'groupname',
  'fullname',
  'nickname',
  'industry',
  'idea',
  'telphone',
  'telphone1',
  'city',
  'images',
  'infoCount',
  'register_date',
  'up_time',
])

/**
 * One foreign id in a list of ids is enough to make the whole search count as one for other
 * companies. The same happens if `valuesOf` can't tell the values.
 */
const isOwn = (me: Caller) => (field: string, value: unknown) =>
  field === '_id' ? !!valuesOf(value)?.every((id) => me.companies.has(String(id))) : field === 'uid' && value === me.uid

export default policy({
  view(me, { match }) {
    if (!me.uid) return { rows: false }
    return findsOnlyOwn(match, isOwn(me))
      ? { rows: { _id: { $in: [...me.companies.keys()] } } }
      : { rows: {}, shows: (field) => SHOWN_OF_OTHERS.has(field) }
  },
  add: everybody,
  // the usual rule goes by `gid`, but a company's `gid` is the firm where its founder worked when he founded it
  edit: (me) =>
    among([...me.companies].filter(([, one]) => one.worksThere && rightsOf(one, 'T_group').edit).map(([id]) => id)),
  remove: owner,
  ...limitedRecordSize,
})
