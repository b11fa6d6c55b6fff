/** Whoever follows somebody shows him his phone number; strangers read a part of it. */
import { isPartOfNumber } from '#model/phone.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { ACCOUNTS } from './session.ts'

export const FRIENDS = 'T_friend'
const FOLLOWS = { state: { $in: [1, 2, 3] } }
const MOST = 1000

/** Only somebody himself follows others: who writes to him, or notes him as a friend, is not followed by that. */
export const followersOf = async (db: Database, uid: string, among: Filter = {}): Promise<string[]> =>
  (await find(db, FRIENDS, { ...among, nickname_fid: uid, ...FOLLOWS }, { fields: ['uid'], pageSize: MOST })).map(
    (friend) => friend.uid,
  )

/**
 * Who was found among strangers is noted with a part of his number, until he follows the user, too. Behind the trial
 * account anybody may be.
 */
export async function withNumbers(db: Database, { uid, isTrial }: Caller, tbname: string, records: Doc[]) {
  const friends = tbname === FRIENDS && !isTrial ? records : []
  const strangers = friends.filter(({ telphone }) => isPartOfNumber(telphone))
  if (!strangers.length) return
  const followers = await followersOf(db, uid, { uid: { $in: strangers.map(({ nickname_fid }) => nickname_fid) } })
  const accounts = await find(db, ACCOUNTS, { _id: { $in: followers } }, { fields: ['_id', 'telphone'] })
  const numbers = new Map(accounts.map(({ _id, telphone }) => [_id, telphone]))
  for (const one of strangers) one.telphone = numbers.get(one.nickname_fid) ?? one.telphone
}
