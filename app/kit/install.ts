/** Gives every page and component its life and its page, and lets page hooks of a template and its page both run. */
import type { App } from 'vue'
import { Life } from './life.ts'
import type { PageHandle } from './PageHost.vue'

export const PAGE_HOOKS = [
  'onLoad',
  'onShow',
  'onReady',
  'onHide',
  'onPullDownRefresh',
  'onReachBottom',
  'onPageScroll',
  'onBackPress',
  'learnsOfWork',
  'holdsWork',
  'dropsWork',
] as const

declare module 'vue' {
  interface ComponentCustomOptions {
    /** The page's options, as texts in the order of its address. */
    onLoad?: (options: Record<string, string>) => void
    onShow?: () => void
    onReady?: () => void
    onHide?: () => void
    onPullDownRefresh?: () => void
    onReachBottom?: () => void
    onPageScroll?: (place: { scrollTop: number }) => void
    /** The phone's or the browser's back key; true: the page goes back by itself. */
    onBackPress?: () => boolean | void
    /** Finds out what is not known of what was typed here, before anything is said of it. */
    learnsOfWork?: () => Promise<unknown> | undefined
    /** Whether something typed would be lost with the page: then the user is asked before it closes, also in its own words. */
    holdsWork?: () => boolean | string
    /** The user has agreed to lose it. */
    dropsWork?: () => void
  }
  interface ComponentCustomProperties {
    /** Timers, listeners and waits that end with this component. */
    $life: Life
    $page: PageHandle
  }
}

export function installKit(app: App) {
  for (const hook of PAGE_HOOKS) {
    app.config.optionMergeStrategies[hook] = (parent: unknown, child: unknown) =>
      parent && child ? [parent, child].flat() : (child ?? parent)
  }
  app.mixin({
    inject: { $page: { default: null } },
    beforeCreate(this: { $life: Life }) {
      this.$life = new Life()
    },
    unmounted(this: { $life: Life }) {
      this.$life.end()
    },
  })
}
