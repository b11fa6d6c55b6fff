/**
 * Every component gets `$life` and `$page`. A page can have the hooks below. If the page and its template, such as
 * `EditPage.vue`, both have `onLoad`, the template's `onLoad` runs first.
 */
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
  'checkLastSave',
  'hasUnsaved',
  'dropUnsaved',
] as const

declare module 'vue' {
  interface ComponentCustomOptions {
    onLoad?: (options: Record<string, string>) => void
    onShow?: () => void
    onReady?: () => void
    onHide?: () => void
    onPullDownRefresh?: () => void
    onReachBottom?: () => void
    onPageScroll?: (place: { scrollTop: number }) => void
    /** The user presses the back key of his phone or browser. True if the page deals with it itself. */
    onBackPress?: () => boolean | void
    /** Finds out whether the last save was stored, before the user is asked about unsaved work. */
    checkLastSave?: () => Promise<unknown> | undefined
    /** True, or a text, if the user would lose what he has typed. He reads the text before he leaves. */
    hasUnsaved?: () => boolean | string
    dropUnsaved?: () => void
  }
  interface ComponentCustomProperties {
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
