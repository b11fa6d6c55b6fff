/** The members that every page and component has. */
import type { App } from 'vue'
import { SIGNED_IN, TOKEN_VALID } from '#model/sign-in.ts'
import { check } from './check/index.ts'
import { com } from './data/com.ts'
import { da } from './data/da.ts'
import { settings } from './data/settings.ts'
import fun from './fun/index.ts'
import { href, request } from './request/request.ts'
import { withShare } from './session/share.ts'
import type { RouteEntry } from './route/build.ts'

/** Asks the server again who is signed in. Returns true for a visitor of a shared page, who need not sign in. */
export async function $request(): Promise<any> {
  da.resTime = 0
  if (!(await request())) return undefined
  return da.uid ? { code: SIGNED_IN, msg: TOKEN_VALID, userInfo: da.userInfo } : true
}

/** Opens a page as `href` does, also for visitors of a shared page. */
export const $href = (url: string, kind = 1) => href(withShare(url), kind, da.share || undefined)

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
