import { expect, test } from 'vitest'
import { titleColour } from './colour.ts'
import { pathToRoot } from '#app/common/page/path-to-root.ts'
import { tabOf } from './home-button.ts'

test.each([
  [0, '#666666'],
  [100, '#222222'],
  [200, '#FFFFFF'],
  [201, '#FFFFFF'],
])('scrolling colours the bar: after %i pixels its title can be read in %s', (scrollTop, colour) => {
  expect(titleColour(scrollTop, 200)).toBe(colour)
})

test('the home button leads to the tab whose folder holds the page that was opened first, or else to the entry page', () => {
  const isTab = (route: string) => route.startsWith('pages/tabbar/')
  expect(tabOf('pages/tabbar/tabbar-5/group/List', isTab)).toBe('/pages/tabbar/tabbar-5/tabbar-5')
  expect(tabOf('pages/color/List', isTab)).toBe('/pages/tabbar/tabbar-1/tabbar-1')
})

test('the path from a page to the pictures has one step up for each folder', () => {
  expect(pathToRoot('pages/tabbar/tabbar-5/group/List')).toBe('../../../../')
})
