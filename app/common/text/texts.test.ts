/*
 * Holds three readers of a value, `textOf`, `cardText` and `cellOf`, to the same text for the same
 * column. One row feeds all three, so a change to one that the others do not follow fails here.
 * The digits of a text column must keep their leading zeros even in a file.
 */
import { expect, test } from 'vitest'
import { choices } from '#app/words/columns.ts'
import type { Column } from '#model/table.ts'
import { textOf } from '#app/fields/readings.ts'
import { cardText, cellOf } from './texts.ts'

const column = (type: string, more: Partial<Column> = {}): Column => ({ id: 'a', title: '', type, ...more })
const sizes = { items: choices({ 大: 'L', 小: 'S' }) }

test.each([
  [column('switch'), '1', '是'],
  [column('radioGroup', sizes), 'S', '小'],
  [column('checkGroup', sizes), ['L', 'S'], '大,小'],
  [column('datetime'), '2025-06-05 08:30', '2025-06-05 08:30'],
  [column('text'), '000123', '000123'],
])('in the sheet, on cards, on paper and in files, a %j with %j reads %s', (one, value, text) => {
  expect([textOf(value, one), cardText(value, one), cellOf(value, one)]).toEqual([text, text, text])
})
