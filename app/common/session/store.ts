import { reactive } from 'vue'
import { call, TOKEN_KEY } from '#app/kit/cloud.ts'
import { renewPages } from '#app/kit/pages.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import { closeSock } from '#app/common/chat/socket.ts'
import { forgetUser } from '#app/common/data/da.ts'

/** Whether somebody is signed in, as pages show it. */
export const store = reactive({ isLogin: 0 as 0 | boolean })

export function login() {
  store.isLogin = true
}

/** Nothing of the one who leaves may serve the next: token, trust, company and rights end here, and what pages show. */
export function logout() {
  store.isLogin = false
  // the token goes with the request; without a network the server ends the sign-in at its time
  if (getStorage(TOKEN_KEY)) void call('user-center', { action: 'logout' }).catch(() => {})
  setStorage(TOKEN_KEY, '')
  closeSock()
  forgetUser()
  renewPages()
}
