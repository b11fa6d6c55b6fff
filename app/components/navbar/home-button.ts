/** The bar's home button leads from each page to the tab under which the page lies. */
import { isTab } from '#app/kit/pages.ts'
import { entryPage } from '#app/pages.ts'

/** The way up from a page to the app's root: "../" for each of its directories. */
export const wayUp = (route: string) => '../'.repeat(route.split('/').length - 1)

/** The tab under which a page lies; the entry tab for pages that lie under none. */
export function tabOf(route: string, known = isTab) {
  const parts = route.split('/').slice(0, 3)
  const tab = [...parts, parts[2]].join('/')
  return `/${known(tab) ? tab : entryPage}`
}
