/** The members that every page and component has. */
import type { App } from 'vue'
import { call, TOKEN_KEY } from '#app/kit/cloud.ts'
import { navigateTo, redirectTo, switchTab } from '#app/kit/pages.ts'
import { getStorage } from '#app/kit/storage.ts'
import { com } from './data/com.ts'
import { da } from './data/da.ts'
import { settings } from './data/settings.ts'
import fun from './fun/index.ts'
import { loginFor } from './fun/request.ts'
import type { RouteEntry } from './route/build.ts'

/** Asks the back end whether the token is good; callers go on only when the answer's `msg` is `TOKEN_VALID`. */
export async function $request(): Promise<any> {
  const reply = await call('user-center', { action: 'checkToken' }).catch(() => null)
  if (String(reply?.code) === '0') {
    da.userInfo = reply.userInfo
    return reply
  }
  return da.share ? true : { code: 0, msg: '未登录' }
}

const ways: Record<number, (url: string) => Promise<unknown>> = { 1: navigateTo, 2: switchTab, 3: redirectTo }

/** Opens a page on top (1), as a tab (2) or in place of this one (3); others are asked to sign in first. */
export function $href(url: string, type = 1) {
  if (getStorage(TOKEN_KEY) || da.share) return ways[type]?.(url)
  return redirectTo(loginFor(url))
}

export interface SharedMembers {
  fun: typeof fun & Record<string, any>
  da: typeof da
  com: typeof com
  pageRout: RouteEntry[]
  pagePath: string[]
  httpUrl: string
  userInfo: Record<string, any>
  $request: typeof $request
  $href: typeof $href
}

declare module 'vue' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface ComponentCustomProperties extends SharedMembers {}
}

export function installShared(app: App, pageRout: RouteEntry[]) {
  const members: SharedMembers = {
    fun,
    da,
    com,
    pageRout,
    pagePath: pageRout.map((entry) => entry.route),
    httpUrl: settings.httpUrl,
    userInfo: {},
    $request,
    $href,
  }
  Object.assign(app.config.globalProperties, members)
}
