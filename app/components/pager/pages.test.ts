/*
 * Checks which page numbers the pager offers, and how many pages a list has.
 */
import { expect, test } from 'vitest'
import { lastPage, pageTags } from './pages.ts'

// With 20 pages, page 16 is the first without a second gap, since 16 + 2 exceeds 20 - 4 + 1.
test.each([
  [1, 1, '1'],
  [5, 7, '1 2 3 4 5 6 7'],
  [7, 7, '1 2 3 4 5 6 7'],
  [3, 20, '1 2 3 4 5 6 ... 20'],
  [5, 20, '1 ... 3 4 5 6 7 ... 20'],
  [10, 20, '1 ... 8 9 10 11 12 ... 20'],
  [16, 20, '1 ... 14 15 16 17 18 19 20'],
  [18, 20, '1 ... 15 16 17 18 19 20'],
  [5, 8, '1 ... 3 4 5 6 7 8'],
])('on page %i of %i the user sees the numbers %s', (shown, last, tags) => {
  expect(pageTags(shown, last).join(' ')).toBe(tags)
})

test('an empty list has one page', () => {
  expect([lastPage(0, 10), lastPage(10, 10), lastPage(11, 10)]).toEqual([1, 1, 2])
})
