/** A visitor who has opened a page by a link sees what the link names, until he closes that page. */
import { emit } from '#app/kit/bus.ts'
import { setShare, repeatUntilAnswered } from '#app/kit/cloud.ts'
import type { Life } from '#app/kit/life.ts'
import { pageStack } from '#app/kit/pages.ts'
import { da } from '#app/common/data/da.ts'
import { request } from '#app/common/request/request.ts'
import { getNeedInfo } from './startup.ts'

let link = ''

export function enterShare(_id: string, life?: Life) {
  da.share = true
  link = _id
  setShare(_id)
  life?.onEnd(() => {
    if (!pageStack().some(({ options }) => options.shareId)) endShareVisit()
  })
}

/** Adds the link to the address of the visitor's next page. A restarted app reads the link from this address. */
export const withShare = (url: string) =>
  da.share ? `${url}${url.includes('?') ? '&' : '?'}shareId=${encodeURIComponent(link)}` : url

/** The visitor goes on as a user, in his own company, and is asked to sign in if he has not. */
export function endShareVisit() {
  if (!da.share) return
  da.share = false
  setShare('')
  da.gid = (da.groupInfo && da.groupInfo._id) || ''
  if (da.appOk) return void request()
  // an app that was opened by a share link has not loaded the user's data yet
  repeatUntilAnswered(getNeedInfo).then(
    (isReady) => isReady && emit('appOk', (da.appOk = true)),
    () => {},
  )
}
