/** The open pages: the tab pages that the user has seen, and the pages that he has opened over the tab in front. */
import { markRaw, reactive, shallowReactive } from 'vue'
import type { Component } from 'vue'
import { writeAddress } from './address.ts'
import type { Address } from './address.ts'
import { isServerReachable } from './cloud.ts'
import { modal, toast, waitBriefly } from './dialogs.ts'

export interface Page extends Address {
  key: number
  component: Component
  tellOpener?: (event: string, payload: unknown) => void
  /** Calls a hook of the page, such as `onShow`. Undefined until the user has first seen the page. */
  run?: (hook: string, ...args: unknown[]) => unknown
}

export interface PageWindow {
  /** "custom": the page draws its own bar, or has none. */
  navigationStyle?: 'custom'
  enablePullDownRefresh?: boolean
  navigationBarTitleText?: string
  wide?: boolean
}

export interface Tab {
  route: string
  label: string
  icon: string
  selectedIcon: string
  count?: () => number
}

export interface PageKit {
  has: (route: string) => boolean
  load: (route: string) => Promise<Component> | undefined
  window: (route: string) => PageWindow
  tabs: Tab[]
  entry: string
}

let kit: PageKit
let lastKey = 0
/** How many older pages are in the browser's history, but not open. After a reload only the page in front is open. */
let entriesBelow = 0

/** `shown.tab` is the tab in front, or the one below the pages that the user has opened over it. */
export const shown = reactive({ tab: '' })
export const tabPages = shallowReactive(new Map<string, Page>())
export const pagesOverTab = shallowReactive<Page[]>([])

export const usePages = (settings: PageKit) => {
  kit = settings
}

export const isTab = (route: string) => kit.tabs.some((tab) => tab.route === route)

export const windowOf = (route: string) => kit.window(route)

export const tabs = () => kit.tabs

/** The open pages, oldest first; the last one is in front. */
export const pageStack = (): Page[] => [...(tabPages.has(shown.tab) ? [tabPages.get(shown.tab)!] : []), ...pagesOverTab]

export const topPage = (): Page | undefined => pageStack().at(-1)

/** How many history entries lie below that of the page in front. */
export const depth = () => entriesBelow + pageStack().length - 1

/** Loads a page. Undefined if it cannot be loaded, or if the user no longer waits for it. */
export async function makePage(address: Address, tellOpener?: Page['tellOpener']): Promise<Page | undefined> {
  const file = kit.load(address.route)
  if (!file) {
    console.error('no such page', address.route)
    toast('这个页面还没有开放')
    return undefined
  }
  try {
    const component = await whileWanted(file.catch((error) => loadAgain(address.route, error)))
    if (component) return { ...address, tellOpener, key: ++lastKey, component: markRaw(component) }
  } catch (error: any) {
    console.error(error)
    if (error.status === 0 || !(await isServerReachable())) toast('加载失败，请检查网络！')
    else await offerNewest(address)
  }
  return undefined
}

/** Loads a page's file again. If the server is out of reach, the error gets the status 0. */
async function loadAgain(route: string, error: any): Promise<Component> {
  if (error.status !== 0 && (await isServerReachable())) return kit.load(route)!
  throw Object.assign(error, { status: 0 })
}

let stopWanting = () => {}

/** Called when the user no longer waits for a page. The app's first page goes on loading. */
export const stopLoading = () => void (topPage() && stopWanting())

function whileWanted(file: Promise<Component>): Promise<Component | undefined> {
  const left = new Promise<undefined>((resolve) => (stopWanting = () => resolve(undefined)))
  const page = Promise.race([file, left])
  // while the first page loads, the user sees the logo from `index.html`, and needs no waiting sign
  return topPage() ? waitBriefly(page) : page
}

/** The server has a newer version of the app, without the file of this page: the app must be reloaded. */
async function offerNewest(address: Address) {
  const content = '应用已更新，重新打开后才能继续'
  if (!(await modal({ content, confirmText: '重新打开' }))) return
  if (topPage()) history.pushState({ depth: depth() + 1 }, '', `#${writeAddress(address)}`)
  location.reload()
}

export function beginStack(page: Page, newDepth: number) {
  entriesBelow = newDepth
  pagesOverTab.splice(0)
  shown.tab = isTab(page.route) ? page.route : ''
  if (shown.tab) tabPages.set(page.route, page)
  else pagesOverTab.push(page)
}

/** The pages of `pagesOverTab` that lie above the depth `to`. For -1 it returns all of them. */
export const pagesAbove = (to: number): Page[] => pagesOverTab.slice(Math.max(to + pagesOverTab.length - depth(), 0))

/** Closes the pages above a depth. False if the page of that depth is not open. */
export function closeTo(to: number): boolean {
  if (to < entriesBelow || to > depth()) return false
  pagesOverTab.splice(pagesOverTab.length - pagesAbove(to).length)
  return true
}

/** After a sign-out the page in front stays. All others hold the old user's data, and are made anew when next seen. */
export function renewPages() {
  const front = topPage()
  const renewPage = (page: Page): Page => {
    const { route, options, component } = page
    return page === front ? page : { route, options, component, key: ++lastKey }
  }
  for (const [route, page] of [...tabPages]) {
    if (route === shown.tab) tabPages.set(route, renewPage(page))
    else tabPages.delete(route)
  }
  pagesOverTab.splice(0, pagesOverTab.length, ...pagesOverTab.map(renewPage))
}
