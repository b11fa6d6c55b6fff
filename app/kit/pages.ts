/**
 * Going from page to page. Each history entry keeps its depth, so that the browser's and the phone's back key close the
 * same pages as the app's own back. Phones end apps that are out of sight and start them anew when they are looked at:
 * the entries below the page in front are still there then, and going back opens their pages again.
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
  cancelOpening,
  isTab,
  makePage,
  over,
  shown,
  tabPages,
  tabs,
  topPage,
  usePages,
} from './stack.ts'
import type { Page, PageKit } from './stack.ts'
import { isWorkHeld, mayClose, warnBeforeUnload } from './unsaved.ts'

export { isTab, pageStack, renewPages, topPage } from './stack.ts'
export type { Page, PageWindow, Tab } from './stack.ts'

/** Browsers need far less to move through their history. */
const LOST = 1000

let queue: Promise<unknown> = Promise.resolve()
let expected: (() => void) | undefined
let opening: { url: string; done: Promise<boolean> } | undefined
/** How often the user has moved through the history himself, and how often he had when he asked for what is under way. */
let moves = 0
let asked = 0

export async function startPages(kit: PageKit) {
  usePages(kit)
  addEventListener('popstate', moved)
  addEventListener('beforeunload', warnBeforeUnload)
  const address = parseAddress(location.hash)
  await inTurn(() => openFirst(kit.has(address.route) ? address : { route: kit.entry, options: {} }))
}

/** Opens an address on top. Resolves when the page stands; false when it could not be loaded. */
export function navigateTo(url: string, heard?: Page['heard']): Promise<boolean> {
  // a second tap while the page is still on its way
  if (opening?.url === url) return opening.done
  const done = instead(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await makePage(address, heard)
    if (!page || isOvertaken()) return false
    put(page)
    return true
  }).finally(() => {
    if (opening?.done === done) opening = undefined
  })
  opening = { url, done }
  return done
}

/** Opens an address in place of the page in front; a tab page stays below. */
export const redirectTo = (url: string) =>
  instead(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await makePage(address)
    if (!page || !(await mayClose(depth() - 1)) || isOvertaken()) return false
    if (!over.length) put(page)
    else {
      over.splice(-1, 1, page)
      write(page)
    }
    return true
  })

export const switchTab = (url: string) => instead(() => showTab(parseAddress(url)))

/** Goes back `count` pages; past the start, to the stack's first page. False on the first page, not when the user stays. */
export const navigateBack = (count = 1) =>
  instead(async () => {
    const here = depth()
    const to = Math.max(here - count, 0)
    if (to === here) return false
    if (!(await mayClose(to)) || isOvertaken()) return true
    await go(to - here)
    await show(to, parseAddress(location.hash))
    return true
  })

/**
 * What the app does by itself, not at a tap, it does once its user is on his way to no other page: a navigation takes the
 * place of one that is still waited for. Where he is then the work finds out.
 */
export async function atRest(work: () => unknown) {
  for (let last; last !== queue;) await (last = queue)
  await work()
}

/** Closes the page in front. One that was opened by its address has none below it, and leads to the first tab. */
export const leavePage = async () => (await navigateBack()) || switchTab(`/${tabs()[0]!.route}`)

/** The app from its beginning, at the same address, whatever was open. */
export function restart() {
  removeEventListener('beforeunload', warnBeforeUnload)
  location.reload()
}

/** Of two taps the newer one counts: a page that is still on its way is not waited for. */
function instead<T>(work: () => Promise<T>): Promise<T> {
  cancelOpening()
  return inTurn(work)
}

/** Navigations run one after another: the history answers later, and two taps must not cross. */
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

/** Whoever has moved on himself no longer wants what was on its way, and the history is not where that would go on. */
const isOvertaken = () => moves !== asked

/** Without its first page there is no app: it is asked for until it comes. */
async function openFirst(address: Address) {
  let page = await makePage(address)
  while (!page) {
    await modal({ content: '加载失败，请检查网络！', confirmText: '重试', showCancel: false })
    page = await makePage(address)
  }
  beginStack(page, (history.state as Entry)?.depth ?? 0)
  write(page)
}

const hashOf = (address: Address) => `#${writeAddress(address)}`

/** The history entry in front is this page's. */
const write = (address: Address) => history.replaceState({ depth: depth() }, '', hashOf(address))

/** Puts a page on top, in a history entry of its own. */
function put(page: Page) {
  leave(topPage())
  over.push(page)
  history.pushState({ depth: depth() }, '', hashOf(page))
}

const leave = (page?: Page) => page?.run?.('onHide')

/** `above` counts the history entries over the first one, where the tab pages are. */
async function showTab(address: Address, above = depth()) {
  if (!isTab(address.route)) return false
  const page = tabPages.get(address.route) ?? (await makePage(address))
  if (!page || !(await mayClose(-1)) || isOvertaken()) return false
  if (above > 0) await go(-above)
  if (shown.tab === address.route && !over.length) return true
  if (!over.length) leave(topPage())
  beginStack(page, 0)
  write(page)
  page.run?.('onShow')
  return true
}

/** The history has moved to a depth: the page there is in front now, made anew where it is no longer open. */
async function show(to: number, address: Address) {
  const here = depth()
  if (closeTo(to)) return topPage()?.run?.('onShow')
  const page = tabPages.get(address.route) ?? (await makePage(address))
  if (isOvertaken()) return
  if (!page) return go(here - to)
  leave(topPage())
  if (to === here + 1) over.push(page)
  else beginStack(page, to)
  write(page)
  page.run?.('onShow')
}

/** Moves through the history and waits until the browser is there; one that has lost the entry does not answer. */
const go = (steps: number) =>
  new Promise<void>((resolve) => {
    const arrived = () => {
      expected = undefined
      forget()
      // others hear of the same step, and would close a question that is asked meanwhile
      later(0, resolve)
    }
    const forget = later(LOST, arrived)
    expected = arrived
    history.go(steps)
  })

type Entry = { depth?: number } | null

/** The user moved: by the back or forward key, or by typing an address. */
function moved({ state }: PopStateEvent) {
  if (expected) return expected()
  const to = (state as Entry)?.depth
  // a typed address comes over what was asked for before it; an answer that nobody awaits any more is no move
  if (topPage() && to !== undefined && to !== depth()) {
    moves++
    cancelOpening()
  }
  const covered = hasPopup()
  // a navigation that is still under way may write its own address over this one
  const address = parseAddress(location.hash)
  void inTurn(async () => {
    const here = depth()
    if (to === here) return
    if (to === here - 1 && (covered || topPage()?.run?.('onBackPress') === true)) return go(1)
    const there = to ?? here + 1
    const leadsToTab = to === undefined && isTab(address.route)
    // of what a jump forward passes over nothing is open, and the stack begins anew there
    const stays = leadsToTab || there > here + 1 ? -1 : there
    if (isWorkHeld(stays)) {
      // the page and its address stay while the user is asked
      await go(here - there)
      if (!(await mayClose(stays)) || isOvertaken()) return
      await go(there - here)
    }
    if (!leadsToTab) await show(there, address)
    else if (!(await showTab(address, there)) && !isOvertaken()) await go(here - there)
  })
}
