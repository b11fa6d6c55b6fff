/**
 * Going from page to page. Each history entry knows the depth of its page, so that all back keys close the same pages.
 * A phone may end the app in the background: the older entries are still there at its next start, and going back opens
 * their pages again.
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
  over,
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

/** If the browser has not moved in its history within so many milliseconds, it has lost the entry. */
const LOST = 1000

let queue: Promise<unknown> = Promise.resolve()
/** Set while the app itself moves through the history: the next `popstate` is then not the user's. */
let expected: (() => void) | undefined
let opening: { url: string; done: Promise<boolean> } | undefined
/** `moves`: how often the user has gone back or forward in the history. `asked`: that number at the tap now served. */
let moves = 0
let asked = 0

export async function startPages(kit: PageKit) {
  usePages(kit)
  addEventListener('popstate', moved)
  addEventListener('beforeunload', warnBeforeUnload)
  const address = parseAddress(location.hash)
  await inTurn(() => openFirst(kit.has(address.route) ? address : { route: kit.entry, options: {} }))
}

/** Opens a page on top of the others. False if it did not load, or if the user has gone elsewhere meanwhile. */
export function navigateTo(url: string, heard?: Page['heard']): Promise<boolean> {
  // the user taps again while the page is loading: it is opened only once
  if (opening?.url === url) return opening.done
  const done = inPlaceOfLast(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await makePage(address, heard)
    if (!page || isOvertaken()) return false
    pushPage(page)
    return true
  }).finally(() => {
    if (opening?.done === done) opening = undefined
  })
  opening = { url, done }
  return done
}

/** Opens a page in place of the one in front. A tab page stays below it. */
export const redirectTo = (url: string) =>
  inPlaceOfLast(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await makePage(address)
    if (!page || !(await mayClose(depth() - 1)) || isOvertaken()) return false
    if (!over.length) pushPage(page)
    else {
      over.splice(-1, 1, page)
      writeEntry(page)
    }
    return true
  })

export const switchTab = (url: string) => inPlaceOfLast(() => showTab(parseAddress(url)))

/** Goes back `count` pages, or to the first one. Resolves false if that is in front already. */
export const navigateBack = (count = 1) =>
  inPlaceOfLast(async () => {
    const here = depth()
    const to = Math.max(here - count, 0)
    if (to === here) return false
    if (!(await mayClose(to)) || isOvertaken()) return true
    await moveHistory(to - here)
    await showDepth(to, parseAddress(location.hash))
    return true
  })

/** For what the app does by itself, such as leaving a saved form: it waits until no page is loading any more. */
export async function whenNothingLoads(work: () => unknown) {
  for (let last; last !== queue;) await (last = queue)
  await work()
}

/** Closes the page in front. If the user has started the app at its address, none lies below: the first tab opens. */
export const leavePage = async () => (await navigateBack()) || switchTab(`/${tabs()[0]!.route}`)

export function restart() {
  removeEventListener('beforeunload', warnBeforeUnload)
  location.reload()
}

/** The user no longer wants a page that is still loading; if he taps for it again, it is opened anew. */
export function cancelOpening() {
  opening = undefined
  stopLoading()
}

/** The user's newest tap counts: a page that is still loading after an earlier one is given up. */
function inPlaceOfLast<T>(work: () => Promise<T>): Promise<T> {
  cancelOpening()
  return inTurn(work)
}

/** Runs one navigation after the other: the browser's history answers late, and would mix up two of them. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const before = moves
  opening = undefined
  const result = queue.then(() => {
    asked = before
    return work()
  })
  queue = result.catch((error) => console.error(error))
  return result
}

/** The user has moved through the history since he asked for the page, and no longer wants it. */
const isOvertaken = () => moves !== asked

/** The app cannot do without its first page, and asks for it until it comes. */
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
  over.push(page)
  history.pushState({ depth: depth() }, '', hashOf(page))
}

const hide = (page?: Page) => page?.run?.('onHide')

/** All tab pages share the history's first entry. `above` is the number of entries over it, which the app goes back. */
async function showTab(address: Address, above = depth()) {
  if (!isTab(address.route)) return false
  const page = tabPages.get(address.route) ?? (await makePage(address))
  if (!page || !(await mayClose(-1)) || isOvertaken()) return false
  if (above > 0) await moveHistory(-above)
  if (shown.tab === address.route && !over.length) return true
  if (!over.length) hide(topPage())
  beginStack(page, 0)
  writeEntry(page)
  page.run?.('onShow')
  return true
}

/** The history has moved to this depth. Shows the page there, and makes it anew if it is no longer open. */
async function showDepth(to: number, address: Address) {
  const here = depth()
  if (closeTo(to)) return topPage()?.run?.('onShow')
  const page = tabPages.get(address.route) ?? (await makePage(address))
  if (isOvertaken()) return
  if (!page) return moveHistory(here - to)
  hide(topPage())
  if (to === here + 1) over.push(page)
  else beginStack(page, to)
  writeEntry(page)
  page.run?.('onShow')
}

/** Moves through the browser's history, and resolves when it has arrived, or after `LOST`. */
const moveHistory = (steps: number) =>
  new Promise<void>((resolve) => {
    const arrived = () => {
      expected = undefined
      forget()
      // other listeners get the same event, and would close a question that is asked now
      later(0, resolve)
    }
    const forget = later(LOST, arrived)
    expected = arrived
    history.go(steps)
  })

type Entry = { depth?: number } | null

/** The user has pressed the back or forward key, or typed an address. */
function moved({ state }: PopStateEvent) {
  if (expected) return expected()
  const to = (state as Entry)?.depth
  // an address typed by the user has no depth: it opens a page, and what is loading is not given up for it
  if (topPage() && to !== undefined && to !== depth()) {
    moves++
    cancelOpening()
  }
  const covered = hasPopup()
  // read at once, since a navigation that is still running may change the address
  const address = parseAddress(location.hash)
  void inTurn(async () => {
    const here = depth()
    if (to === here) return
    if (to === here - 1 && (covered || topPage()?.run?.('onBackPress') === true)) return moveHistory(1)
    const there = to ?? here + 1
    const leadsToTab = to === undefined && isTab(address.route)
    // the user has jumped forward over several entries, whose pages are not open: all others close
    const stays = leadsToTab || there > here + 1 ? -1 : there
    if (hasUnsavedAbove(stays)) {
      // the browser has changed the address already: the page gets it back while the user is asked
      await moveHistory(here - there)
      if (!(await mayClose(stays)) || isOvertaken()) return
      await moveHistory(there - here)
    }
    if (!leadsToTab) await showDepth(there, address)
    else if (!(await showTab(address, there)) && !isOvertaken()) await moveHistory(here - there)
  })
}
