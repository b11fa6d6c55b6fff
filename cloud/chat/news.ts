/** A device asks what has changed in the user's chats, for example when it comes online or hears of a change. */
import type { Received } from '#model/chat.ts'
import { FRIENDS } from '#cloud/account/phone-numbers.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { withNewestItems } from './items.ts'

/** A device loads all friends anew if it has missed more changes than this. */
const MOST_CHANGES = 50

export async function newsSince(
  db: Database,
  uid: string,
  since: number,
): Promise<Pick<Received, 'friends' | 'isTooMuch' | 'at'>> {
  // The record of a removed friend stays, with `del_…` as its `uid`. The user's devices get only the `_id` and `uid` of
  // this record: that is enough to take the friend off their lists.
  const owners = [uid, `del_${uid}`]
  const changed = { uid: { $in: owners }, up_time: { $gt: since } }
  const found = await find(db, FRIENDS, changed, { sortText: 'up_time', pageSize: MOST_CHANGES + 1 })
  const at = Math.max(since, ...found.map(({ up_time }) => Number(up_time)))
  if (found.length > MOST_CHANGES) return { friends: [], isTooMuch: true, at: since }
  await withNewestItems(db, uid, FRIENDS, { data: found.filter((friend) => friend.uid === uid) })
  const friends = found.map((friend) => (friend.uid === uid ? friend : { _id: friend._id, uid: friend.uid }))
  return { friends, isTooMuch: false, at }
}
