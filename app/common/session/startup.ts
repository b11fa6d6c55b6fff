import { ANY_OWNER } from '#model/request.ts'
import { emit } from '#app/kit/bus.ts'
import { whenNothingLoads } from '#app/kit/pages.ts'
import { systemInfo } from '#app/kit/phone.ts'
import { getStorage } from '#app/kit/storage.ts'
import manifest from '#app/manifest.ts'
import { da } from '#app/common/data/da.ts'
import type { RouteEntry } from '#app/common/route/build.ts'
import { getGroupInfo } from './company.ts'
import { sendUnsent } from '#app/common/chat/chat.ts'
import { receive } from '#app/common/chat/friends.ts'
import { getStoFriendList } from '#app/common/chat/friend-cache.ts'
import { getNetwork, setWakeLock } from '#app/common/request/phone.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { href, request, rowsOf } from '#app/common/request/request.ts'
import { firstPage, getfuns } from './routes.ts'

/** Called when the app starts, and again if the server could not be reached. Stops at the first step that fails. */
export async function getData(routes: RouteEntry[]) {
  da.sysInfo = systemInfo()
  if (da.sysInfo.statusBarHeight === 0) Object.assign(da.sysInfo, { model: 'H5', platform: 'HTML' })
  // the app brings its own list of pages: the list in the phone's storage may come from an older version
  da.pageRout = routes
  da.checkFuns = getStorage('checkFuns') || da.checkFuns
  da.appOk = (await getNeedInfo()) === true
  if (da.appOk) emit('appOk', da.appOk)
  await firstPage(routes)
  if (da.pageRout.length) emit('pageRout', da.pageRout)
  if (await getfuns()) emit('checkFuns', da.checkFuns)
}

/** Loads the user's data, at the start and after a sign-in. A visitor with a share link has nothing to load. */
export async function getNeedInfo(): Promise<true | undefined> {
  getNetwork()
  if (da.share) return undefined
  const isSignedIn = await request()
  if (!isSignedIn) throw NOTHING_TO_TELL
  setWakeLock()
  getStoFriendList()
  // pages wait for the company, and not for the friends
  receive().catch(() => {})
  sendUnsent()
  await getGroupInfo()
  return true
}

export async function newestVersion(quietly = false) {
  const query = {
    tbname: 'T_edition',
    matchObj: { newest: '1', gid: ANY_OWNER },
    projectObj: { _id: 0 },
    pageSize: 20,
  }
  const [version] = await rowsOf(query, { quiet: quietly })
  return { version, isNewer: manifest.versionCode < Number(version?.versionCode) }
}

/** Only Android installs packages; in a browser each start loads the newest version. */
export const takesPackages = () => da.sysInfo.platform === 'android'

/** Called shortly after the start: if there is a newer Android app, opens the page that installs it. */
export async function checkUpdates() {
  if (!takesPackages() || !(await newestVersion(true)).isNewer) return
  void whenNothingLoads(() => href('/pages/tabbar/tabbar-5/update/update?back=1'))
}
