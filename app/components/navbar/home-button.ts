/** The home button leads to the tab above the first open page (`route`), or to the entry page if there is none. */
import { isTab } from '#app/kit/pages.ts'
import { entryPage } from '#app/pages.ts'

export function tabOf(route: string, isTabPage = isTab) {
  const parts = route.split('/').slice(0, 3)
  const tab = [...parts, parts[2]].join('/')
  return `/${isTabPage(tab) ? tab : entryPage}`
}
