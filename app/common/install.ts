/** The members that every page and component has. */
import type { App } from 'vue'
import { call } from '#app/kit/cloud.ts'
import { check } from './check/index.ts'
import { com } from './data/com.ts'
import { da } from './data/da.ts'
import { settings } from './data/settings.ts'
import fun from './fun/index.ts'
import { href, isSomebodyElse } from './fun/request.ts'
import { withShare } from './fun/share.ts'
import type { RouteEntry } from './route/build.ts'

/** Asks the back end whether the token is good; callers go on only when the answer's `msg` is `TOKEN_VALID`. */
export async function $request(): Promise<any> {
  const reply = await call('user-center', { action: 'checkToken' }).catch(() => null)
  if (String(reply?.code) === '0' && !isSomebodyElse(reply.userInfo)) {
    da.userInfo = reply.userInfo
    return reply
  }
  return da.share ? true : { code: 0, msg: '未登录' }
}

/** As `href`, for visitors of a shared page too. */
export const $href = (url: string, type = 1) => href(withShare(url), type, da.share || undefined)

export interface SharedMembers {
  check: typeof check
  fun: typeof fun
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
    check,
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
