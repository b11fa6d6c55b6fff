/** The home button opens the tab in whose directory the first open page (`route`) is, or else the entry page. */
import { isTab } from '#app/kit/pages.ts'
import { entryPage } from '#app/pages.ts'

export function tabOf(route: string, isTabPage = isTab) {
  const parts = route.split('/').slice(0, 3)
  const tab = [...parts, parts[2]].join('/')
  return `/${isTabPage(tab) ? tab : entryPage}`
}
