/*
 * Checks three pure functions behind the bar, with no component mounted: the title's colour, the
 * tab for the home button and the relative path to the pictures.
 */
import { expect, test } from 'vitest'
import { titleColour } from './colour.ts'
import { pathToRoot } from '#app/common/page/path-to-root.ts'
import { tabOf } from './home-button.ts'

// Of 200 pixels, 100 gives Math.round(4.5) = 5, where the digit is 2; 200 gives place 9, the digit
// F.
test.each([
  [0, '#666666'],
  [100, '#222222'],
  [200, '#FFFFFF'],
  [201, '#FFFFFF'],
])('the title of the bar changes its colour while the user scrolls: after %i pixels it is %s', (scrollTop, colour) => {
  expect(titleColour(scrollTop, 200)).toBe(colour)
})

test('on a page opened by its address the home button leads to the page’s tab; if the page has none, to the entry page', () => {
  // Replaces the default `isTab`, so the test decides which routes count as tabs.
  const isTab = (route: string) => route.startsWith('pages/tabbar/')
  expect(tabOf('pages/tabbar/tabbar-5/group/List', isTab)).toBe('/pages/tabbar/tabbar-5/tabbar-5')
  expect(tabOf('pages/color/List', isTab)).toBe('/pages/tabbar/tabbar-1/tabbar-1')
})

test('the path from a page to the pictures has one step up for each folder', () => {
  expect(pathToRoot('pages/tabbar/tabbar-5/group/List')).toBe('../../../../')
})
