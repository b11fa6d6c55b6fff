/** What the app asks of the phone, and what it keeps there for its user. */
import { toast } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { networkType, stayAwake } from '#app/kit/phone.ts'
import { getStorage, removeStorage as remove, setStorage } from '#app/kit/storage.ts'
import { da } from '../data/da.ts'

const A_MOMENT = 2000

export function getNetwork() {
  da.networkType = networkType()
  if (da.networkType === 'none') toast('连接失败，请检查网络！')
}

export function setWakeLock() {
  if (da.sysInfo.platform === 'android') stayAwake().catch(console.error)
}

const friendsOf = (uid: string) => `${uid}_friendList`

let isKeeping = ''

/** A moment later, since friends often change several times in a row; by then it may be somebody else's phone. */
export function setStoFriendList() {
  const { uid } = da
  if (!uid || isKeeping === uid) return
  isKeeping = uid
  later(A_MOMENT, () => {
    isKeeping = ''
    if (da.uid === uid) setStorage(friendsOf(uid), da.friendList)
  })
}

export function getStoFriendList() {
  da.friendList = getStorage(friendsOf(da.uid)) ?? []
}

/** Forgets what the current page has left on the phone. */
export const removeStorage = () => remove(da.routes.at(-1) ?? '')

/** The order of records by a field, largest first; what is missing counts as 0. */
export const compare = (key: string) => (a: Record<string, any>, b: Record<string, any>) => {
  const [one, other] = [a[key] || 0, b[key] || 0]
  const areNumbers = !Number.isNaN(Number(one)) && !Number.isNaN(Number(other))
  const [first, second] = areNumbers ? [Number(one), Number(other)] : [one, other]
  return first < second ? 1 : first > second ? -1 : 0
}
