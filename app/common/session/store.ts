import { reactive } from 'vue'
import { call, TOKEN_KEY } from '#app/kit/cloud.ts'
import { renewPages } from '#app/kit/pages.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import { closeSock } from '#app/common/chat/socket.ts'
import { forgetUser } from '#app/common/data/da.ts'

/** Only the profile tab reads it. After a start it is 0 until the user opens that tab or signs in anew. */
export const store = reactive({ isLogin: 0 as 0 | boolean })

export function login() {
  store.isLogin = true
}

/** Called when a user signs out or sets a new password, and when another user signs in. Not when a sign-in expires. */
export function logout() {
  store.isLogin = false
  // without a network the token stays valid until it expires
  if (getStorage(TOKEN_KEY)) void call('user-center', { action: 'logout' }).catch(() => {})
  setStorage(TOKEN_KEY, '')
  closeSock()
  forgetUser()
  renewPages()
}
