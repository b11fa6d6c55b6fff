/**
 * The home button opens the tab that lies below the open pages. A user who has opened a page by its address has no such
 * tab: he gets the tab to which the page's directory belongs, or else the entry page.
 */
import { isTab } from '#app/kit/pages.ts'
import { entryPage } from '#app/pages.ts'

export function tabOf(route: string, isTabPage = isTab) {
  const parts = route.split('/').slice(0, 3)
  const tab = [...parts, parts[2]].join('/')
  return `/${isTabPage(tab) ? tab : entryPage}`
}
