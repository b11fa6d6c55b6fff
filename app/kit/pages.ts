/**
 * The stack of open pages over the tabs. Each history entry keeps its depth, so that the browser's and the phone's
 * back key close the same pages as the app's own back.
 */
import { markRaw, reactive, shallowReactive } from 'vue'
import type { Component } from 'vue'
import { parseAddress, writeAddress } from './address.ts'
import type { Address } from './address.ts'
import { toast } from './dialogs.ts'

export interface Page extends Address {
  key: number
  component: Component
  /** Hears what the page sends to the one that opened it. */
  heard?: (event: string, payload: unknown) => void
  /** Runs a hook of the mounted page; undefined until it is mounted. */
  run?: (hook: string, ...args: unknown[]) => unknown
}

export interface PageWindow {
  /** "custom": the page draws its own bar. */
  navigationStyle?: 'custom'
  enablePullDownRefresh?: boolean
  navigationBarTitleText?: string
}

export interface Tab {
  route: string
  label: string
  icon: string
  selectedIcon: string
}

export interface PageKit {
  has: (route: string) => boolean
  /** Loads the page file of a route; undefined when there is none. */
  load: (route: string) => Promise<Component> | undefined
  window: (route: string) => PageWindow
  tabs: Tab[]
  entry: string
}

/** `tabs` holds the tab pages made so far, `over` the pages opened over the current tab. */
export const shown = reactive({ tab: '' })
export const tabPages = shallowReactive(new Map<string, Page>())
export const over = shallowReactive<Page[]>([])

let kit: PageKit
let lastKey = 0
let queue: Promise<unknown> = Promise.resolve()
let expected: (() => void) | undefined

export const isTab = (route: string) => kit.tabs.some((tab) => tab.route === route)

export const windowOf = (route: string) => kit.window(route)

export const tabs = () => kit.tabs

/** The open pages, oldest first; the last one is in front. */
export const pageStack = (): Page[] => [...(tabPages.has(shown.tab) ? [tabPages.get(shown.tab)!] : []), ...over]

export const topPage = (): Page | undefined => pageStack().at(-1)

export async function startPages(settings: PageKit) {
  kit = settings
  addEventListener('popstate', moved)
  const address = parseAddress(location.hash)
  await openFirst(kit.has(address.route) ? address : { route: kit.entry, options: {} })
}

/** Opens an address on top. Resolves when the page stands; false when it could not be loaded. */
export const navigateTo = (url: string, heard?: Page['heard']) =>
  inTurn(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await make(address, heard)
    if (!page) return false
    leave(topPage())
    over.push(page)
    history.pushState({ depth: depth() }, '', `#${writeAddress(address)}`)
    return true
  })

/** Opens an address in place of the page in front; a tab page stays below. */
export const redirectTo = (url: string) =>
  inTurn(async () => {
    const address = parseAddress(url)
    if (isTab(address.route)) return showTab(address)
    const page = await make(address)
    if (!page) return false
    const replaces = over.length > 0
    if (!replaces) leave(topPage())
    over.splice(replaces ? over.length - 1 : 0, replaces ? 1 : 0, page)
    if (replaces) history.replaceState({ depth: depth() }, '', `#${writeAddress(address)}`)
    else history.pushState({ depth: depth() }, '', `#${writeAddress(address)}`)
    return true
  })

export const switchTab = (url: string) => inTurn(() => showTab(parseAddress(url)))

/** Goes back `count` pages; past the start, to the stack's first page. */
export const navigateBack = (count = 1) =>
  inTurn(async () => {
    const steps = Math.min(count, depth())
    if (steps > 0) {
      await go(-steps)
      close(depth() - steps)
    }
    return steps > 0
  })

/** Sends something to the page that opened this one. */
export const tellOpener = (page: Page, event: string, payload?: unknown) => page.heard?.(event, payload)

/** How many history entries lie above the stack's first page. */
const depth = () => pageStack().length - 1

/** Navigations run one after another: the history answers later, and two taps must not cross. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const result = queue.then(work)
  queue = result.catch((error) => console.error(error))
  return result
}

async function make(address: Address, heard?: Page['heard']): Promise<Page | undefined> {
  const loading = kit.load(address.route)
  if (!loading) {
    console.error('no such page', address.route)
    toast('这个页面还没有开放')
    return undefined
  }
  try {
    return { ...address, heard, key: ++lastKey, component: markRaw(await loading) }
  } catch (error) {
    console.error(error)
    toast('加载失败，请检查网络！')
    return undefined
  }
}

async function openFirst(address: Address) {
  const page = await make(address)
  if (!page) return
  if (isTab(address.route)) {
    tabPages.set(address.route, page)
    shown.tab = address.route
  } else over.push(page)
  history.replaceState({ depth: 0 }, '', `#${writeAddress(address)}`)
}

/** `above` counts the history entries over the stack's first page. */
async function showTab(address: Address, above = depth()) {
  if (!isTab(address.route)) return false
  const page = tabPages.get(address.route) ?? (await make(address))
  if (!page) return false
  if (above > 0) await go(-above)
  if (shown.tab === address.route && !over.length) return true
  if (!over.length) leave(topPage())
  over.splice(0)
  tabPages.set(address.route, page)
  shown.tab = address.route
  history.replaceState({ depth: 0 }, '', `#${writeAddress(address)}`)
  page.run?.('onShow')
  return true
}

function close(to: number) {
  const below = pageStack().length - over.length
  over.splice(Math.max(to + 1 - below, 0))
  topPage()?.run?.('onShow')
}

const leave = (page?: Page) => page?.run?.('onHide')

/** Moves through the history and waits until the browser is there. */
const go = (steps: number) =>
  new Promise<void>((resolve) => {
    expected = resolve
    history.go(steps)
  })

/** The user moved: by the back or forward key, or by typing an address. */
function moved({ state }: PopStateEvent) {
  if (expected) {
    const arrived = expected
    expected = undefined
    return arrived()
  }
  const to = (state as { depth?: number } | null)?.depth
  const covered = hasPopup()
  // a navigation that is still under way may write its own address over this one
  const { hash } = location
  void inTurn(async () => {
    if (to === undefined || to > depth()) return enter(hash)
    if (to === depth()) return
    if (to === depth() - 1 && (covered || topPage()?.run?.('onBackPress') === true)) return go(1)
    close(to)
  })
}

/** Going back closes what lies over the page (`close-on-popstate`), and not the page with all that was typed into it. */
const hasPopup = () =>
  [...document.querySelectorAll('.van-popup:not(.van-toast)')].some((popup) => popup.getClientRects().length > 0)

/** A typed address or the forward key: the page is made anew in the place that the history gives it. */
async function enter(hash: string) {
  const address = parseAddress(hash)
  if (!kit.has(address.route)) return
  if (isTab(address.route)) return void (await showTab(address, depth() + 1))
  const page = await make(address)
  if (!page) return
  leave(topPage())
  over.push(page)
  history.replaceState({ depth: depth() }, '', `#${writeAddress(address)}`)
}
