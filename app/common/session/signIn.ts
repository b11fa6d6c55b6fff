import type { Doc, ZsgcResult } from '#model/request.ts'
import { SIGNED_IN, type AccountReply } from '#model/sign-in.ts'
import { emit } from '#app/kit/bus.ts'
import { call, TOKEN_KEY, repeatUntilAnswered } from '#app/kit/cloud.ts'
import { clearStorage, setStorage } from '#app/kit/storage.ts'
import { da } from '#app/common/data/da.ts'
import { login, logout } from './store.ts'
import { firstPage, getfuns } from './routes.ts'
import { getNeedInfo } from './startup.ts'

/** Called after a sign-in or a registration. Stores the token first, since the next requests need it. */
export async function enterAs({ token, tokenExpired, userInfo = {} }: AccountReply) {
  // the same user goes on where he was
  if (userInfo._id !== da.uid) logout()
  setStorage(TOKEN_KEY, token)
  setStorage('uni_id_token_expired', tokenExpired)
  login()
  da.userInfo = userInfo
  da.uid = userInfo._id
  // firstPage opens no page: it sets the table of the app's pages, and getfuns loads the checks of fields
  void firstPage(da.pageRout).catch(() => {})
  void getfuns().catch(() => {})
  const ready = await repeatUntilAnswered(getNeedInfo).catch(() => false)
  if (!ready || da.uid !== userInfo._id) return
  da.appOk = true
  emit('logined', userInfo)
}

/** Finds accounts by their phone number. The number of a closed account begins with `CLOSED`. */
export async function accountsOf(telphone: string): Promise<Doc[]> {
  const query = { tbname: 'uni-id-users', M_action: 'ChaXun', matchObj: { telphone }, projectObj: { _id: 1 } }
  const { data } = await call<ZsgcResult>('ZSGC', query)
  return data?.affectedDocs ? data.data! : []
}

/** After a lost answer to a registration or new password: a sign-in shows whether the password is stored. */
export async function trySignIn(username: string, password: string): Promise<AccountReply | undefined> {
  const reply = await call<AccountReply>('user-center', { action: 'login', params: { username, password } })
  return reply.code === SIGNED_IN ? reply : undefined
}

/** Signs out, and removes all that the app has stored on the phone, also drafts and unsent messages of other users. */
export function signOut() {
  logout()
  clearStorage()
  da.friendList = []
}
