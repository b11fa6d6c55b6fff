/**
 * Opens and closes pages in step with the browser's history. Each entry of the history holds the depth of its page: how
 * many pages lie below it.
 */
import { parseAddress, writeAddress } from './address.ts'
import type { Address } from './address.ts'
import { modal } from './dialogs.ts'
import { later } from './life.ts'
import { hasPopup } from './popups.ts'
import {
  beginStack,
  closeTo,
  depth,
  isTab,
  makePage,
  pagesOverTab,
  shown,
  stopLoading,
  tabPages,
  tabs,
  topPage,
  usePages,
} from './stack.ts'
import type { Page, PageKit } from './stack.ts'
import { hasUnsavedAbove, mayClose, warnBeforeUnload } from './unsaved.ts'

export { isTab, pageStack, renewPages, topPage } from './stack.ts'
export type { Page, PageWindow, Tab } from './stack.ts'

const LOST_AFTER = 1000

let queue: Promise<unknown> = Promise.resolve()
/** Set while the app itself moves through the history: the next `popstate` then does not come from the user. */
let endOwnMove: (() => void) | undefined
let opening: { url: string; done: Promise<boolean> } | undefined
let userMoves = 0
let movesAtTap = 0

export async function startPages(kit: PageKit) {
  usePages(kit)
  addEventListener('popstate', onUserMove)
  addEventListener('beforeunload', warnBeforeUnload)
  const address = parseAddress(location.hash)
  await inTurn(() => openFirst(kit.has(address.route) ? address : { route: kit.entry, options: {} }))
}

/** Opens a page on top of the others. False if it did not load, or if the user has gone elsewhere meanwhile. */
export function navigateTo(url: string, tellOpener?: Page['tellOpener']): Promise<boolean> {
  // the user taps twice: the page is opened once
  if (opening?.url === url) return opening.done
  const done = forNewestTap(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await makePage(address, tellOpener)
    if (!page || isOvertaken()) return false
    pushPage(page)
    return true
  }).finally(() => {
    if (opening?.done === done) opening = undefined
  })
  opening = { url, done }
  return done
}

/** Opens a page in place of the one in front. If a tab page is in front, the new page opens on top of it. */
export const redirectTo = (url: string) =>
  forNewestTap(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await makePage(address)
    if (!page || !(await mayClose(depth() - 1)) || isOvertaken()) return false
    if (!pagesOverTab.length) pushPage(page)
    else {
      pagesOverTab.splice(-1, 1, page)
      writeEntry(page)
    }
    return true
  })

export const switchTab = (url: string) => forNewestTap(() => showTab(parseAddress(url)))

/** Goes back `count` pages, or to the first one. Returns false if the first page is in front already. */
export const navigateBack = (count = 1) =>
  forNewestTap(async () => {
    const currentDepth = depth()
    const to = Math.max(currentDepth - count, 0)
    if (to === currentDepth) return false
    if (!(await mayClose(to)) || isOvertaken()) return true
    await moveHistory(to - currentDepth)
    await showDepth(to, parseAddress(location.hash))
    return true
  })

/**
 * Waits until no page is loading, then does the work. For example, a form that closes after a save must not stop a page
 * that the user has just asked for.
 */
export async function whenNothingLoads(work: () => unknown) {
  let last
  while (last !== queue) await (last = queue)
  await work()
}

/** Closes the page in front. If the user has opened the app at this page, none lies below: the first tab opens. */
export const leavePage = async () => (await navigateBack()) || switchTab(`/${tabs()[0]!.route}`)

export function restart() {
  removeEventListener('beforeunload', warnBeforeUnload)
  location.reload()
}

export function cancelOpening() {
  opening = undefined
  stopLoading()
}

/** Only the user's last tap counts: if an earlier tap is still loading a page, that page doesn't open. */
function forNewestTap<T>(work: () => Promise<T>): Promise<T> {
  cancelOpening()
  return inTurn(work)
}

/** Runs one navigation after the other: the browser's history answers late, and would mix up two of them. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const before = userMoves
  opening = undefined
  const result = queue.then(() => {
    movesAtTap = before
    return work()
  })
  queue = result.catch((error) => console.error(error))
  return result
}

/** The user has gone back or forward since he asked for the page, and no longer wants it. */
const isOvertaken = () => userMoves !== movesAtTap

async function openFirst(address: Address) {
  let page = await makePage(address)
  while (!page) {
    await modal({ content: '加载失败，请检查网络！', confirmText: '重试', showCancel: false })
    page = await makePage(address)
  }
  beginStack(page, (history.state as Entry)?.depth ?? 0)
  writeEntry(page)
}

const hashOf = (address: Address) => `#${writeAddress(address)}`

const writeEntry = (address: Address) => history.replaceState({ depth: depth() }, '', hashOf(address))

function pushPage(page: Page) {
  hide(topPage())
  pagesOverTab.push(page)
  history.pushState({ depth: depth() }, '', hashOf(page))
}

const hide = (page?: Page) => page?.run?.('onHide')

/** Shows a tab page in the history's first entry, which all tab pages share. */
async function showTab(address: Address, entriesToGoBack = depth()) {
  if (!isTab(address.route)) return false
  const page = tabPages.get(address.route) ?? (await makePage(address))
  if (!page || !(await mayClose(-1)) || isOvertaken()) return false
  if (entriesToGoBack > 0) await moveHistory(-entriesToGoBack)
  if (shown.tab === address.route && !pagesOverTab.length) return true
  if (!pagesOverTab.length) hide(topPage())
  beginStack(page, 0)
  writeEntry(page)
  page.run?.('onShow')
  return true
}

/** Shows the page of this depth. If the phone has ended the app meanwhile, the page is made anew. */
async function showDepth(to: number, address: Address) {
  const currentDepth = depth()
  if (closeTo(to)) return topPage()?.run?.('onShow')
  const page = tabPages.get(address.route) ?? (await makePage(address))
  if (isOvertaken()) return
  if (!page) return moveHistory(currentDepth - to)
  hide(topPage())
  if (to === currentDepth + 1) pagesOverTab.push(page)
  else beginStack(page, to)
  writeEntry(page)
  page.run?.('onShow')
}

/** Waits for the browser to move in its history, at most a second: if the entry is missing, no event comes. */
const moveHistory = (steps: number) =>
  new Promise<void>((resolve) => {
    const arrived = () => {
      endOwnMove = undefined
      forget()
      // The `popstate` event closes all popups. So the app must not ask a question until the event has ended.
      later(0, resolve)
    }
    const forget = later(LOST_AFTER, arrived)
    endOwnMove = arrived
    history.go(steps)
  })

type Entry = { depth?: number } | null

/** The user has pressed the back or forward key, or typed an address. */
function onUserMove({ state }: PopStateEvent) {
  if (endOwnMove) return endOwnMove()
  const to = (state as Entry)?.depth
  // The back and forward keys stop a page that is still loading. A typed address, which has no depth, does not.
  if (topPage() && to !== undefined && to !== depth()) {
    userMoves++
    cancelOpening()
  }
  const closesPopup = hasPopup()
  // read at once, since a navigation that is still running may change the address
  const address = parseAddress(location.hash)
  void inTurn(async () => {
    const currentDepth = depth()
    if (to === currentDepth) return
    if (to === currentDepth - 1 && (closesPopup || topPage()?.run?.('onBackPress') === true)) return moveHistory(1)
    const newDepth = to ?? currentDepth + 1
    const leadsToTab = to === undefined && isTab(address.route)
    // the user has jumped forward over pages that are not open: then all open ones close
    const keptDepth = leadsToTab || newDepth > currentDepth + 1 ? -1 : newDepth
    if (hasUnsavedAbove(keptDepth)) {
      // the browser already shows the new address: it goes back while the user is asked
      await moveHistory(currentDepth - newDepth)
      if (!(await mayClose(keptDepth)) || isOvertaken()) return
      await moveHistory(newDepth - currentDepth)
    }
    if (!leadsToTab) await showDepth(newDepth, address)
    else if (!(await showTab(address, newDepth)) && !isOvertaken()) await moveHistory(currentDepth - newDepth)
  })
}
