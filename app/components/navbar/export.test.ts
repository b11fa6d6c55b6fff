/*
 * Checks the exported spreadsheet by its column widths, the HTML of its cells and its file name.
 * `sheetPage` calls `arrToObj` itself, so both take plain rows, of which the first holds the
 * titles.
 */
import { expect, test } from 'vitest'
import { fileName } from './export.ts'
import { arrToObj, sheetPage } from './sheet-page.ts'

// The width is 15 * (length + 1), kept within 60 and 130: four letters give 75, and eight would
// give 135.
test.each([
  ['', 60],
  ['名称', 60],
  ['四个汉字', 75],
  ['五个汉字了', 90],
  ['八个汉字这么长了', 130],
  [['甲', '乙'], 60],
  [12345, 90],
])('a column grows with its text, from 60 to 130 pixels: a cell with %j has %i', (content, width) =>
  expect(arrToObj([[content]])[0]![0]!.width).toBe(`${width}px`),
)

test('an exported sheet has blue column titles, and shows “<b>” as the user has typed it', () => {
  const page = sheetPage([['标题'], ['<b>&']])
  expect(page).toContain(
    '<td style="width:60px;height:25px;color:blue;font-size:16px;text-align:center" colspan="1" rowspan="1">标题</td>',
  )
  expect(page).toContain('color:black;font-size:14px;text-align:left" colspan="1" rowspan="1">&lt;b&gt;&amp;</td>')
})

// Marking depends on the type too: the number -12.5 stays a number. A list is joined first, so
// `['=1', 2]` is judged as "=1,2".
test.each([
  ['=1+1', true],
  [' =HYPERLINK("http://x")', true],
  ['@SUM(A1)', true],
  ['-2+3', true],
  [['=1', 2], true],
  ['000123', true],
  ['1E5', true],
  ['1/2', true],
  ['10-12-5', true],
  ['2026-03-05', false],
  ['+8613800000001', true],
  ['1.10', true],
  [-12.5, false],
  ['纸盒', false],
])('a spreadsheet program must be told that %j is a text: %j', (content, isMarked) =>
  expect(sheetPage([['标题'], [content]]).includes(`mso-number-format:'\\@'" sdnum="0;0;@"`)).toBe(isMarked),
)

test('the name of an exported file has the time of the export, and no slashes, which would name a folder', () =>
  expect(fileName('a/b\\c')).toMatch(/^a\|b\|c\d{14}\(用wps打开\)$/))
