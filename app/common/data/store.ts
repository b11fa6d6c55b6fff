import { reactive } from 'vue'
import { TOKEN_KEY } from '#app/kit/cloud.ts'
import { setStorage } from '#app/kit/storage.ts'
import { forgetCompany } from '../fun/company.ts'
import { closeSock } from '../fun/socket.ts'
import { da } from './da.ts'

/** Whether somebody is signed in, as pages show it. */
export const store = reactive({ isLogin: 0 as 0 | boolean })

export function login() {
  store.isLogin = true
}

/** Nothing of the one who leaves may serve the next: token, trust, company and rights end here. */
export function logout() {
  store.isLogin = false
  setStorage(TOKEN_KEY, '')
  closeSock()
  da.resTime = 0
  da.uid = ''
  da.userInfo = {}
  da.appOk = false
  da.groups = []
  forgetCompany()
}
