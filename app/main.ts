import './kit/old-browsers.ts'
import { createApp } from 'vue'
import pageFiles from 'virtual:page-files'
import 'vant/es/style/base.css'
import './app.css'
import { emit, on } from './kit/bus.ts'
import { repeatUntilAnswered } from './kit/cloud.ts'
import { hideSplash, onFrontAndBack, openPhone } from './kit/phone.ts'
import { handleBackKey } from './kit/back-key.ts'
import { supportKeyboard } from './kit/keyboard.ts'
import { askConsent, needsConsent } from './kit/consent.ts'
import { later } from './kit/life.ts'
import { installKit } from './kit/install.ts'
import PageStack from './kit/PageStack.vue'
import { parseAddress } from './kit/address.ts'
import { startPages } from './kit/pages.ts'
import { ignoreSecondTaps } from './kit/second-tap.ts'
import { fitScreenWidth, pageAddress, tellStartFailed } from './kit/screen.ts'
import { getStorage, openStorage } from './kit/storage.ts'
import { installShared } from './common/install.ts'
import { da } from './common/data/da.ts'
import { knownSettings, settings } from './common/data/settings.ts'
import { replaceLostPictures } from './common/picture.ts'
import { checkSock } from './common/chat/keep-alive.ts'
import { request } from './common/request/request.ts'
import { enterShare } from './common/session/share.ts'
import { linkGoEasy } from './common/chat/socket.ts'
import { bgplay } from './common/chat/sounds.ts'
import { checkUpdates, getData } from './common/session/startup.ts'
import { buildRoutes } from './common/route/build.ts'
import { entryPage, tabs, windowOf } from './pages.ts'
import { hasPage, loadPage } from './router.ts'
import { tableAt } from './tables.ts'

const DEPARTMENTS = 'pages/tabbar/tabbar-5/group/structure'

async function start() {
  fitScreenWidth()
  replaceLostPictures()
  ignoreSecondTaps()
  if (needsConsent()) {
    const { default: question } = await import('./components/first-consent/first-consent.vue')
    hideSplash()
    await askConsent(question)
  }
  await Promise.all([openStorage(), openPhone()])
  Object.assign(settings, await knownSettings())
  const routes = buildRoutes(pageFiles, tableAt)
  const { options } = parseAddress(pageAddress())
  // the first page would ask a visitor with a share link to sign in if this came later
  if (options.shareId) enterShare(options.shareId)
  const app = createApp(PageStack)
  installKit(app)
  installShared(app, routes)
  const firstPage = startPages({ has: hasPage, load: loadPage, window: windowOf, tabs, entry: entryPage })
  handleBackKey()
  supportKeyboard()
  loadAndConnect(routes)
  await firstPage
  app.mount('#app')
  hideSplash()
  // loads the code that all lists and forms share, so that the first one opens quickly
  later(3000, () => ['List', 'Edit'].forEach((name) => void loadPage(`${DEPARTMENTS}/${name}`)?.catch(() => {})))
}

function loadAndConnect(routes: ReturnType<typeof buildRoutes>) {
  da.auto = false
  da.policy = getStorage('policy') ?? da.policy
  // a request that fails with `false` has told the user why
  repeatUntilAnswered(() => getData(routes)).catch((reason: unknown) => reason && console.error(reason))
  // A silent track keeps the app connected in the background, so that new messages arrive. Visitors with a share link
  // get no messages.
  later(5000, () => da.share || bgplay())
  later(3000, () => void checkUpdates().catch(() => {}))
  onFrontAndBack(
    () => {
      emit('appInFront')
      later(1000, () => da.auto || void linkGoEasy())
      later(5000, () => void checkSock())
    },
    () => {
      da.auto = false
      emit('appInBackground')
    },
  )
  on('logined', () => void linkGoEasy())
  // leads the user to the sign-in page, since the server no longer knows his token
  on('signedOut', () => {
    da.resTime = 0
    void request()
  })
}

start().catch((error: unknown) => {
  console.error(error)
  tellStartFailed()
})
