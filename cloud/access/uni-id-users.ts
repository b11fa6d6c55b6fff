import type { Doc, Filter } from '#model/request.ts'
import { countTry } from '#cloud/account/attempts.ts'
import { closedAccount, isMarkedClosed, numberBeforeClosing, OPEN_ACCOUNTS } from '#cloud/account/record.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { followersOf } from '#cloud/account/phone-numbers.ts'
import { Refusal, type Database, type View } from '#cloud/store/index.ts'
import { everybody, nobody, policy, type Ask } from './rules/policy.ts'
import { findsOnlyOwn, limitedRecordSize, valuesOf } from './rules/own.ts'

const SHOWN_OF_OTHERS = new Set([
  '_id',
  'uid',
  'username',
  'nickname',
  'telphone',
  'telphone1',
  'images',
  'sex',
  'birthday',
  'city',
  'clan',
  'signature',
  'my_invite_code',
  'infoCount',
  'register_date',
  'up_time',
])
/** The trial account sees only these fields of people, since anybody can use it. `lookUp` is the exception. */
const SHOWN_TO_TRIAL = new Set(['_id', 'uid', 'nickname', 'images', 'my_invite_code'])
const NUMBERS = ['username', 'telphone', 'telphone1']
const SECRET = new Set(['password', 'token'])

export default policy({
  async view(me, ask) {
    const { match } = ask
    if (me.uid && findsOnlyOwn(match, (field, value) => ['_id', 'uid'].includes(field) && value === me.uid))
      return { rows: { _id: me.uid }, shows: (field) => !SECRET.has(field) }
    // These requests come from the sign-in pages. A user who is signed in can open these pages, too.
    if (!me.uid || isMarkedClosed(match.telphone) || (me.isTrial && isText(match.telphone))) return lookUp(ask)
    if (me.isTrial) return { ...rowsFor(ask), shows: (field) => SHOWN_TO_TRIAL.has(field) }
    const { rows, hiddenFields } = rowsFor(ask)
    const shownOn = await accountsWithWholeNumbers(me, ask)
    return {
      rows,
      shows: (field) => SHOWN_OF_OTHERS.has(field),
      hiddenFields: [{ fields: NUMBERS, shownOn, leavesPart: true }, ...hiddenFields],
    }
  },
  read: everybody,
  add: nobody,
  remove: nobody,
  edit: (me) => ({ _id: me.uid }),
  editable: [
    'nickname',
    'sex',
    'birthday',
    'telphone',
    'city',
    'clan',
    'signature',
    'images',
    'files',
    'remark',
    'up_time',
  ],
  ...limitedRecordSize,
})

/** Searches find no closed accounts. Chats and records still show closed accounts, but not their phone numbers. */
function rowsFor({ match, isJoined }: Ask) {
  const isNamed = isJoined || findsOnlyOwn(match, (field, value) => field === '_id' && !!valuesOf(value))
  return isNamed
    ? { rows: {}, hiddenFields: [{ fields: NUMBERS, shownOn: OPEN_ACCOUNTS }] }
    : { rows: OPEN_ACCOUNTS, hiddenFields: [] }
}

/**
 * The user sees the whole phone numbers of people who follow him. It is not enough that a person is on his staff list:
 * a founder can put anybody on that list.
 */
async function accountsWithWholeNumbers(me: Caller, { db, match }: Ask): Promise<Filter> {
  const [typed] = JSON.stringify(match).match(/(?<!\w)1[3-9]\d{9}(?!\w)/) ?? []
  // Lists hide four digits of a phone number. Without this limit a user could search for all 10,000 possible numbers.
  if (typed) await countLookUp(db, me.uid, 200)
  const numbers = typed ? [{ telphone: typed }, { username: typed }] : []
  return { $or: [{ _id: { $in: [me.uid, ...(await followersOf(db, me.uid))] } }, ...numbers] }
}

async function countLookUp(db: Database, who: string, freeTries: number) {
  const wait = await countTry(db, [{ key: `look up ${who}`, freeTries, maxSeconds: 60 }])
  if (wait) throw new Refusal(`查询过于频繁，请 ${wait} 秒后再试`, 429)
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** Answers the sign-in pages. For a phone number they learn its account, for an invite code only whether it exists. */
async function lookUp({ db, match, network }: Ask): Promise<View> {
  const { telphone, my_invite_code, ...others } = match as Doc
  const asksCode = isText(my_invite_code) && telphone === undefined && !Object.keys(others).length
  if (!asksCode && !isText(telphone)) return { rows: false }
  await countLookUp(db, network!, 50)
  const closedRows = isMarkedClosed(telphone) && {
    _id: (await closedAccount(db, numberBeforeClosing(telphone)))?._id ?? '',
  }
  if (!asksCode)
    return { rows: closedRows || { telphone }, shows: (field) => ['uid', 'username', 'telphone'].includes(field) }
  const shows = (field: string) => field === 'my_invite_code'
  return { rows: { my_invite_code, ...OPEN_ACCOUNTS }, shows, hiddenFields: [{ fields: ['_id'], shownOn: false }] }
}
