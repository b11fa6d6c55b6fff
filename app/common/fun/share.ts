/** A page opened by a share link shows what the link names, to whoever has it, and for as long as it is open. */
import { emit } from '#app/kit/bus.ts'
import { setShare } from '#app/kit/cloud.ts'
import type { Life } from '#app/kit/life.ts'
import { da } from '../data/da.ts'
import { request } from './request.ts'
import { getNeedInfo } from './startup.ts'

export function enterShare(_id: string, life?: Life) {
  da.share = true
  setShare(_id)
  life?.onEnd(leaveShare)
}

/** The visitor goes on as an ordinary user: in his own company, and asked to sign in if he has not yet. */
export function leaveShare() {
  if (!da.share) return
  da.share = false
  setShare('')
  da.gid = (da.groupInfo && da.groupInfo._id) || ''
  if (da.appOk) return void request()
  getNeedInfo().then(
    () => emit('appOk', (da.appOk = true)),
    () => {},
  )
}
