/*
 * Checks pure functions: two spots of a drag become a block and then an address, and cell texts go
 * to the clipboard format and back.
 */
import { expect, test } from 'vitest'
import { addressOf, asCsv, asTable, blockOf, fromTable } from './blocks.ts'

/**
 * 28 columns reach past Z to AB, so two-letter names are covered too. The rows can be empty, as
 * only their number counts.
 */
const options = { columns: Array(28).fill({ id: 'x' }), data: Array(12).fill([]) }

test.each([
  [[1, 2], [1, 2], 'B3'],
  [[2, 3], [0, 0], 'A1:C4'],
  [[27, 0], [27, 0], 'AB1'],
  [[-1, 4], [-1, 4], 'A5:AB5'],
  [[-1, 4], [3, 6], 'A5:AB7'],
  [[1, -1], [1, -1], 'B1:B12'],
  [[-1, -1], [-1, -1], 'A1:AB12'],
  // a drag that ends on the titles
  [[1, 2], [1, -1], 'B1:B3'],
])('a drag from %j to %j selects %s', ([x1, y1], [x2, y2], address) => {
  expect(addressOf(blockOf({ x: x1!, y: y1! }, { x: x2!, y: y2! }, options))).toBe(address)
})

test.each([
  [[['5'], ['']]],
  [[[''], ['']]],
  [[['']]],
  [
    [
      ['5', ''],
      ['', ''],
    ],
  ],
])('after copying and pasting, the cells %j are the same, and no empty cell is missing', (texts) => {
  const text = asTable(texts)
  expect(fromTable(text)).toEqual(texts)
  // an empty clipboard is not pasted
  expect(text).not.toBe('')
})

test('texts that are copied to another spreadsheet and back stay the same', () => {
  const texts = [
    ['a', '', '"quoted" text'],
    ['two\nlines', 'a\ttab', '1,5'],
  ]
  expect(fromTable(asTable(texts))).toEqual(texts)
  // The line break after the last row ends that row and must not add a third, empty one.
  expect(fromTable('1\t2\r\n3\t4\r\n')).toEqual([
    ['1', '2'],
    ['3', '4'],
  ])
  expect(asCsv([['1,5', 'a "b"', '=1+1', '-2']])).toBe(`"1,5","a ""b""",'=1+1,-2`)
})
