import { rightsOf } from '#model/rights.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { among, everybody, owner, policy } from './rules/policy.ts'
import { findsOnlyOwn, short, valuesOf } from './rules/own.ts'

/** What cards and searches show of other people's companies. */
const CARD = new Set([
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

const isOwn = (me: Caller) => (field: string, value: unknown) =>
  field === '_id' ? !!valuesOf(value)?.every((id) => me.companies.has(String(id))) : field === 'uid' && value === me.uid

export default policy({
  view(me, { match }) {
    if (!me.uid) return { rows: false }
    return findsOnlyOwn(match, isOwn(me))
      ? { rows: { _id: { $in: [...me.companies.keys()] } } }
      : { rows: {}, shows: (field) => CARD.has(field) }
  },
  add: everybody,
  // a company belongs to itself; its `gid` only tells where its founder was working at the time
  edit: (me) =>
    among([...me.companies].filter(([, one]) => one.belongs && rightsOf(one, 'T_group').edit).map(([id]) => id)),
  remove: owner,
  ...short,
})
