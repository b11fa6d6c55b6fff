import { expect, test } from 'vitest'
import { chinaTime } from '#model/clock.ts'
import type { Column } from '#model/table.ts'
import { birthday } from '#app/words/columns.ts'
import { textOf, valueOf } from './readings.ts'

const column = (type: string, more: Partial<Column> = {}): Column => ({ id: 'field', title: 'Field', type, ...more })
const sexes = {
  items: [
    { name: '女', _id: '0' },
    { name: '男', _id: 1 },
  ],
}

const people = [{ name: 'name' }, { name: 'sex', source: sexes.items }]

/**
 * Each case has a column, a value, the text in its cell, and the value that a cell gets if a user pastes this text.
 * With undefined the cell keeps its old value.
 */
test.each([
  [column('text'), 'abc', 'abc', 'abc'],
  [column('number'), 1e21, '1000000000000000000000', '1000000000000000000000'],
  // a date with dashes is read as UTC: 8 in the morning of the same day in China
  [column('calendar'), chinaTime(2025, 6, 5), '2025-06-05', Date.UTC(2025, 5, 5)],
  [column('calendar'), 'soon', 'soon', undefined],
  [column('calendar', birthday), chinaTime(2972, 6, 5), '2972-06-05', undefined],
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
  ['calendar', '2025年6月5日', chinaTime(2025, 6, 5)],
  ['calendar', '2025.6.5', chinaTime(2025, 6, 5)],
  ['date', '2025.6.5', '2025-06-05'],
  ['datetime', '2025年6月5日', '2025-06-05 00:00:00'],
  ['date', 'soon', undefined],
  // browsers take these texts for days in March and July
  ['calendar', '2026-02-30', undefined],
  ['calendar', '2026-06-31', undefined],
])('a %s column reads the pasted text %j', (type, text, value) => {
  expect(valueOf(text, column(type))).toBe(value)
})
