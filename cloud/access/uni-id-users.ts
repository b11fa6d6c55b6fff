import type { Doc, Filter } from '#model/request.ts'
import { everybody, nobody, policy } from './rules/policy.ts'
import { findsOnlyOwn, short } from './rules/own.ts'

/** What cards, pickers and searches show of other people. */
const CARD = new Set([
  ...['_id', 'uid', 'username', 'nickname', 'telphone', 'telphone1', 'images', 'sex', 'birthday', 'city', 'clan'],
  ...['signature', 'my_invite_code', 'infoCount', 'register_date', 'up_time'],
])
/** What the account pages ask before anybody is signed in. */
const SIGNED_OUT = new Set(['_id', 'uid', 'username', 'telphone', 'my_invite_code'])
const SECRET = new Set(['password', 'token'])

export default policy({
  view(me, { match }) {
    if (!me.uid) return { rows: named(match), shows: (field) => SIGNED_OUT.has(field) }
    const own = findsOnlyOwn(match, (field, value) => ['_id', 'uid'].includes(field) && value === me.uid)
    return own
      ? { rows: { _id: me.uid }, shows: (field) => !SECRET.has(field) }
      : { rows: {}, shows: (field) => CARD.has(field) }
  },
  read: everybody,
  add: nobody,
  remove: nobody,
  edit: (me) => ({ _id: me.uid }),
  editable: [
    ...['nickname', 'sex', 'birthday', 'telphone', 'city', 'clan', 'signature', 'images', 'files', 'remark'],
    ...['up_time'],
  ],
  check: short,
})

/** Without a sign-in an account is found only by who knows its number or code. */
function named({ telphone, my_invite_code }: Doc): Filter | false {
  const known = { telphone, my_invite_code }
  const given = Object.entries(known).filter(([, value]) => typeof value === 'string' && value !== '')
  return given.length ? Object.fromEntries(given) : false
}
