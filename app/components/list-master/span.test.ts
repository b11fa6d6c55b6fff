/*
 * Checks page borders: rows 19 to 28 cross a border for each size from 10 to 14, but not for 15.
 */
import { expect, test } from 'vitest'
import { smallestPageWith } from './span.ts'

test.each([
  [0, 10, 1, 10],
  [40, 10, 5, 10],
  [0, 37, 1, 37],
  [19, 10, 2, 15],
  [500, 10, 51, 10],
])('after %i rows, the next %i rows are on page %i, if a page has %i rows', (from, count, page, pageSize) => {
  expect(smallestPageWith(from, count)).toEqual({ page, pageSize, skip: from - (page - 1) * pageSize })
})
