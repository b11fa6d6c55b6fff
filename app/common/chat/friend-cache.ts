/** Keeps the friends with their newest messages on the phone, for the next start. */
import type { Doc } from '#model/request.ts'
import { later } from '#app/kit/life.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import { da } from '#app/common/data/da.ts'
import { friendFromPhone, friendToKeep } from './log.ts'

const STORED_AFTER = 2000

const friendsOf = (uid: string) => `${uid}_friendList`

let willStoreFor = ''

/** Stores the friends after a moment, since they often change several times in a row. */
export function setStoFriendList() {
  const { uid } = da
  if (!uid || willStoreFor === uid) return
  willStoreFor = uid
  later(STORED_AFTER, () => {
    willStoreFor = ''
    // another user may have signed in meanwhile
    if (da.uid === uid) setStorage(friendsOf(uid), (da.friendList || []).map(friendToKeep))
  })
}

/**
 * Loads the stored friends when the app starts or a user signs in. Friends that are already loaded stay, since open
 * pages show them.
 */
export function getStoFriendList() {
  if (!da.friendList.length) da.friendList = (getStorage<Doc[]>(friendsOf(da.uid)) ?? []).map(friendFromPhone)
}

/** Sorts friends by a field, such as their unread messages: the largest first. A missing value counts as 0. */
export const compare = (key: string) => (a: Record<string, any>, b: Record<string, any>) => {
  const [one, other] = [a[key] || 0, b[key] || 0]
  const areNumbers = !Number.isNaN(Number(one)) && !Number.isNaN(Number(other))
  const [first, second] = areNumbers ? [Number(one), Number(other)] : [one, other]
  return first < second ? 1 : first > second ? -1 : 0
}
