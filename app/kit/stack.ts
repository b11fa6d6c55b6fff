/** What is open: the tab pages, made once, and the pages over the tab in front. */
import { markRaw, reactive, shallowReactive } from 'vue'
import type { Component } from 'vue'
import { writeAddress } from './address.ts'
import type { Address } from './address.ts'
import { isInReach } from './cloud.ts'
import { modal, toast, waitBriefly } from './dialogs.ts'

export interface Page extends Address {
  key: number
  component: Component
  /** Hears what the page sends to the one that opened it. */
  heard?: (event: string, payload: unknown) => void
  /** Runs a hook of the page; undefined until it was seen. */
  run?: (hook: string, ...args: unknown[]) => unknown
}

export interface PageWindow {
  /** "custom": the page draws its own bar. */
  navigationStyle?: 'custom'
  enablePullDownRefresh?: boolean
  navigationBarTitleText?: string
  /** Takes all of a wide screen, where others keep the width of a page. */
  wide?: boolean
}

export interface Tab {
  route: string
  label: string
  icon: string
  selectedIcon: string
  /** How much waits there to be looked at. */
  count?: () => number
}

export interface PageKit {
  has: (route: string) => boolean
  /** Loads the page file of a route; undefined when there is none. */
  load: (route: string) => Promise<Component> | undefined
  window: (route: string) => PageWindow
  tabs: Tab[]
  entry: string
}

let kit: PageKit
let lastKey = 0
/** The history's depth of the first page: more than 0 when the app was started anew with entries below it. */
let first = 0

/** `tabs` holds the tab pages made so far, `over` the pages opened over the current tab. */
export const shown = reactive({ tab: '' })
export const tabPages = shallowReactive(new Map<string, Page>())
export const over = shallowReactive<Page[]>([])

export const usePages = (settings: PageKit) => {
  kit = settings
}

export const isTab = (route: string) => kit.tabs.some((tab) => tab.route === route)

export const windowOf = (route: string) => kit.window(route)

export const tabs = () => kit.tabs

/** The open pages, oldest first; the last one is in front. */
export const pageStack = (): Page[] => [...(tabPages.has(shown.tab) ? [tabPages.get(shown.tab)!] : []), ...over]

export const topPage = (): Page | undefined => pageStack().at(-1)

/** The history's depth of the page in front. */
export const depth = () => first + pageStack().length - 1

/** A page to open; undefined when there is none, which the user is told. */
export async function makePage(address: Address, heard?: Page['heard']): Promise<Page | undefined> {
  const file = kit.load(address.route)
  if (!file) {
    console.error('no such page', address.route)
    toast('这个页面还没有开放')
    return undefined
  }
  try {
    const component = await patiently(file.catch((error) => onceMore(address.route, error)))
    if (component) return { ...address, heard, key: ++lastKey, component: markRaw(component) }
  } catch (error: any) {
    console.error(error)
    // the next tap asks for it again
    if (error.status === 0 || !(await isInReach())) toast('加载失败，请检查网络！')
    else await offerNewest(address)
  }
  return undefined
}

/** A single file gets lost now and then, as where the server has just been started anew. Without a network all do. */
async function onceMore(route: string, error: any): Promise<Component> {
  if (error.status !== 0 && (await isInReach())) return kit.load(route)!
  throw Object.assign(error, { status: 0 })
}

let leave = () => {}

/** The user no longer waits for the page that is on its way. The first one comes all the same. */
export const cancelOpening = () => void (topPage() && leave())

/** Undefined when the user no longer waits for it. */
function patiently(file: Promise<Component>): Promise<Component | undefined> {
  const left = new Promise<undefined>((resolve) => (leave = () => resolve(undefined)))
  const page = Promise.race([file, left])
  // the start has a sign of its own
  return topPage() ? waitBriefly(page) : page
}

/** A page file that is gone while the server is there was part of a version that has been replaced. */
async function offerNewest(address: Address) {
  const content = '应用已更新，重新打开后才能继续'
  if (!(await modal({ content, confirmText: '重新打开' }))) return
  if (topPage()) history.pushState({ depth: depth() + 1 }, '', `#${writeAddress(address)}`)
  location.reload()
}

/** The stack begins anew with this page, which lies at this depth of the history. */
export function beginStack(page: Page, at: number) {
  first = at
  over.splice(0)
  shown.tab = isTab(page.route) ? page.route : ''
  if (shown.tab) tabPages.set(page.route, page)
  else over.push(page)
}

/** What lies over a depth, which may be below that of the first page. */
export const pagesOver = (to: number): Page[] => over.slice(Math.max(to + over.length - depth(), 0))

/** Closes what lies over a depth; false when the page of that depth is not open. */
export function closeTo(to: number): boolean {
  if (to < first || to > depth()) return false
  over.splice(over.length - pagesOver(to).length)
  return true
}

/** Everything but the page in front is made anew, with its options, when it is next seen: what it holds is outdated. */
export function renewPages() {
  const front = topPage()
  const renewed = (page: Page): Page => {
    const { route, options, component } = page
    return page === front ? page : { route, options, component, key: ++lastKey }
  }
  for (const [route, page] of [...tabPages]) {
    if (route === shown.tab) tabPages.set(route, renewed(page))
    else tabPages.delete(route)
  }
  over.splice(0, over.length, ...over.map(renewed))
}
