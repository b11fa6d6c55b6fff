/** A page opened by a share link shows what the link names, to whoever has it, and for as long as it is open. */
import { emit } from '#app/kit/bus.ts'
import { setShare, untilReached } from '#app/kit/cloud.ts'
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
    if (!pageStack().some(({ options }) => options.shareId)) leaveShare()
  })
}

/**
 * The address of a page that is opened from a shared one. Phones start the app anew at the page that was in front: it
 * has to know there by which link its visitor came.
 */
export const withShare = (url: string) =>
  da.share ? `${url}${url.includes('?') ? '&' : '?'}shareId=${encodeURIComponent(link)}` : url

/** The visitor goes on as an ordinary user: in his own company, and asked to sign in if he has not yet. */
export function leaveShare() {
  if (!da.share) return
  da.share = false
  setShare('')
  da.gid = (da.groupInfo && da.groupInfo._id) || ''
  if (da.appOk) return void request()
  untilReached(getNeedInfo).then(
    (isReady) => isReady && emit('appOk', (da.appOk = true)),
    () => {},
  )
}
