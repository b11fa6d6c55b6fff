import { expect, test } from 'vitest'
import type { Column } from '#model/table.ts'
import { addressOf, asCsv, asTable, blockOf, fromTable } from './blocks.ts'
import { textOf, valueOf } from '#app/fields/readings.ts'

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

test('texts that are copied to another spreadsheet and back stay the same', () => {
  const texts = [
    ['a', '', '"quoted" text'],
    ['two\nlines', 'a\ttab', '1,5'],
  ]
  expect(fromTable(asTable(texts))).toEqual(texts)
  expect(fromTable('1\t2\r\n3\t4\r\n')).toEqual([
    ['1', '2'],
    ['3', '4'],
  ])
  expect(asCsv([['1,5', 'a "b"', '=1+1', '-2']])).toBe(`"1,5","a ""b""",'=1+1,-2`)
})

const column = (type: string, more: Partial<Column> = {}): Column => ({ id: 'field', title: 'Field', type, ...more })
const sexes = {
  items: [
    { name: '女', _id: '0' },
    { name: '男', _id: 1 },
  ],
}

const people = [{ name: 'name' }, { name: 'sex', source: sexes.items }]

/** A value, the text in its cell, and the value after this text was pasted: undefined changes nothing. */
test.each([
  [column('text'), 'abc', 'abc', 'abc'],
  [column('number'), 1e21, '1000000000000000000000', '1000000000000000000000'],
  [column('calendar'), Date.UTC(2025, 5, 4, 16), '2025-06-05', Date.UTC(2025, 5, 5)],
  [column('calendar'), 'soon', 'soon', undefined],
  // a birthday is not in the future
  [column('calendar', { yearsBack: 30 }), Date.UTC(2972, 5, 5), '2972-06-05', undefined],
  [column('radioGroup', sexes), '1', '男', 1],
  [column('radioGroup', sexes), 'other', 'other', undefined],
  [column('switch'), 1, '是', '1'],
  [column('radio', { id: 'sex' }), '0', '女', '0'],
  [column('array'), [{ name: '林', tel: 1 }, { name: '周' }], '林 1, 周', undefined],
  [column('array', { items: people }), [{ sex: '1', name: '林' }], '林 男', undefined],
  [column('selArray'), [{}, {}], '2项', undefined],
  [column('image'), 'https://example.com/a.png', '图片', undefined],
  [column('text'), undefined, '', ''],
])('a column %j with the value %j shows %j', (one, value, text, pasted) => {
  expect(textOf(value, one)).toBe(text)
  expect(valueOf(text, one)).toBe(pasted)
})

test.each([
  ['number', '¥1,234.50', '1234.50'],
  ['number', '-￥ 8', '-8'],
  ['calendar', '2025年6月5日', Date.UTC(2025, 5, 4, 16)],
  ['calendar', '2025.6.5', Date.UTC(2025, 5, 4, 16)],
  ['date', '2025.6.5', '2025-06-05'],
  ['datetime', '2025年6月5日', '2025-06-05 00:00:00'],
  ['date', 'soon', undefined],
  // the calendar has no such day, though some browsers do
  ['calendar', '2026-02-30', undefined],
  ['calendar', '2026-06-31', undefined],
])('a %s column reads the pasted text %j', (type, text, value) => {
  expect(valueOf(text, column(type))).toBe(value)
})
