/** Users see the whole phone numbers of people who follow them. The server hides some digits of all other numbers. */
import { isMaskedNumber } from '#model/phone.ts'
import type { Doc, Filter } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { OPEN_ACCOUNTS } from './record.ts'
import { ACCOUNTS } from './session.ts'

export const FRIENDS = 'T_friend'
/** In a list of friends `state` says who follows the other: 1, the owner of the list; 2, the friend; 3, both. */
const FOLLOWS = { state: { $in: [1, 3] } }
const MOST_FRIENDS = 1000

/** People who follow the user: they have him in their own lists of friends, which only they can change. */
export const followersOf = async (db: Database, uid: string, among: Filter = {}): Promise<string[]> =>
  (
    await find(db, FRIENDS, { ...among, nickname_fid: uid, ...FOLLOWS }, { fields: ['uid'], pageSize: MOST_FRIENDS })
  ).map((friend) => friend.uid)

/** Shows the user the whole numbers of friends who follow him, even if his list of friends holds only 137****0077. */
export async function unmaskPhoneNumbers(db: Database, { uid, isTrial }: Caller, tbname: string, records: Doc[]) {
  const friends = tbname === FRIENDS && !isTrial ? records : []
  const masked = friends.filter(({ telphone, nickname_fid }) => isMaskedNumber(telphone) && isId(nickname_fid))
  if (!masked.length) return
  const followers = await followersOf(db, uid, { uid: { $in: masked.map(({ nickname_fid }) => nickname_fid) } })
  const theirs = { _id: { $in: followers }, ...OPEN_ACCOUNTS }
  const accounts = await find(db, ACCOUNTS, theirs, { fields: ['_id', 'telphone'] })
  const numbers = new Map(accounts.map(({ _id, telphone }) => [_id, telphone]))
  for (const friend of masked) friend.telphone = numbers.get(friend.nickname_fid) ?? friend.telphone
}
