/*
 * Checks which lines, marks and nested slots a record gets, without drawing a card. The helpers
 * build slots that point into one shared list of columns, and a page that holds this list. The
 * tests then pass a record, this page and a variant to the layout functions and compare plain
 * values.
 */
import { expect, test } from 'vitest'
import { chinaTime } from '#model/clock.ts'
import { choices, col, labelledSlot, slot } from '#app/words/columns.ts'
import type { Doc } from '#model/request.ts'
import { pageData } from '#app/common/page/page.ts'
import { cardLines, marksOf, nestedSlots, linesOnForm } from './layout.ts'
import { variants } from './variants.ts'

const { listCard, listCard1, listCardE } = variants
const columns = [
  col('sum', '合计', 'number'),
  col('made', '日期', 'calendar'),
  col('way', '方式', 'radioGroup', { items: choices({ 送货: '1001', 自取: '1003' }) }),
  col('detail', '明细', 'cardArray'),
  col('log', '记录', 'text'),
  col('kind', '类别', 'radioGroup', { items: choices({ 甲: '1', 乙: '2' }) }),
]
/**
 * An id without a column gives -1, which the layout reads as a slot with no column. The id itself
 * then serves as the title, as in the row 'gone'.
 */
const place = (id: string) => columns.findIndex((column) => column.id === id)
const slotOf = (id: string, checked = true) => ({
  ...(checked ? labelledSlot : slot)('其它', columns[place(id)]?.title ?? id, id),
  ind: place(id),
})
/**
 * The order counts: picture, title, state and category are found by their place, not by their id.
 */
const head = ['images', 'name', 'state', 'kind'].map((id) => slotOf(id))
const page = (more: Doc = {}) => Object.assign(pageData({ tbname: 'T_x', tb_options: { columns } as any }), more)
/**
 * `cardLines` skips the first four slots, so the slot under test must come fifth, after `head`.
 */
const line = (id: string, value: unknown, variant = listCard, more: Doc = {}) =>
  cardLines([...head, slotOf(id)], { [id]: value }, page(more), variant).map(({ label, text, wide }) => [
    label + text,
    wide,
  ])

// A line is wide above 12 characters, label included: 合计: has 3, so nine digits make 12 and stay
// narrow, while ten make 13. A choice is wide whatever its length, and one that the column does
// not list gives no line.
test.each([
  ['sum', 123456789, ['合计:123456789', false]],
  ['sum', 1234567890, ['合计:1234567890', true]],
  ['sum', 0, undefined],
  ['sum', '', undefined],
  ['made', chinaTime(2021, 3, 5, 15, 7), ['日期:2021-03-05 下午 3:07', false]],
  ['way', 1003, ['方式:自取', true]],
  ['way', '9', undefined],
  ['detail', [{}, {}], ['明细:2条', false]],
  ['gone', 'x', ['gone:x', false]],
])('a card shows the column %s with the value %j as %j', (id, value, drawn) => {
  expect(line(id, value)[0]).toEqual(drawn)
})

test('the friend list shows the last message of each chat', () => {
  // The last message has no `createTime`, so no second line with a time follows it.
  const log = [{ contentType: 1, content: '早' }, { contentType: 2 }]
  expect(line('log', log, listCard, { opid: 'friendId' })).toEqual([['语音消息', true]])
  expect(line('log', log)).toEqual([])
})

const icon = [
  ['a', 'b', 'c', 'd'],
  ['1', '2', '3', '4'],
]
// The state is a place in the list, so 2 gives 'c'. A missing or negative one falls back to the
// last place, 3. For the friend, the empty `icon` turns off the state pictures, `follow` takes the
// place of the used mark, and the filled state slot adds gantanhao.png.
test.each([
  ['a state', { state: 2 }, { icon }, ['c']],
  ['no state', {}, { icon }, ['d']],
  ['a state below 0', { state: -1 }, { icon }, ['d']],
  ['a record in use', { state: 0, used: 1 }, { icon }, ['a', 'used.png']],
  [
    'a friend',
    { state: 3, used: 1, infoCount: 150 },
    { follow: ['f0', 'f1', 'f2', 'f3'], icon: '' },
    ['f3', '150', 'gantanhao.png'],
  ],
  ['a record in the category 乙', { state: 0, kind: 2 }, { icon }, ['a', '乙']],
  ['a record whose category is no choice of the column', { state: 0, kind: 7 }, { icon }, ['a']],
])('a card shows the marks of %s', (_, record, more, marks) => {
  expect(marksOf(head, record, page(more), listCard).map((mark) => mark.picture ?? mark.text)).toEqual(marks)
})

test('a card inside another one shows its category as it is stored', () => {
  // `listCard1` is not in a list, so the value is not looked up among the choices. The category is
  // pushed last, hence `at(-1)`.
  expect(marksOf(head, { state: 0, kind: '2' }, page({ icon }), listCard1).at(-1)!.text).toBe('2')
})

test('a text on a form takes the whole width if it has, with its label, more than 16 characters', () => {
  // The label 合计： counts 3 characters: 3 + 13 = 16 is still narrow, 3 + 14 = 17 is wide.
  const widths = [13, 14].map((length) => linesOnForm([slotOf('sum')], { sum: 'x'.repeat(length) }, page())[0]!.wide)
  expect(widths).toEqual([false, true])
})

// The name gets its own line unless `productId` holds a whole record, whose nested card shows it.
// A bare id is never shown beside a name.
test.each([
  ['typed by hand', {}, ['韩梅', '5']],
  ['that names a record', { productId: { name: '韩梅' } }, ['5']],
  ['that names a record which the user may not see', { productId: '01a2' }, ['韩梅', '5']],
])('a form shows the texts of a line %s', (_, more, texts) => {
  const lines = linesOnForm([slotOf('productId'), slotOf('sum')], { name: '韩梅', sum: 5, ...more }, page())
  expect(lines.map(({ text }) => text)).toEqual(texts)
})

test('in a list, a card inside another one shows only picture, title and four texts; on a form it is shown whole', () => {
  const listMode = Array.from({ length: 10 }, (_, n) => slot('其它', `c${n}`, `c${n}`))
  const fa = page({ quote: { tb_options: { listMode } } })
  // A shortened card keeps all its slots, since their places carry meaning, and blanks the
  // `colname` of those it hides. The filter leaves the shown ones: state and category, c2 and c3,
  // are gone.
  const shown = (variant: typeof listCard) => nestedSlots({ productId: {} }, fa, variant)!.filter((one) => one.colname)
  expect(shown(listCard).map((one) => one.colname)).toEqual(['c0', 'c1', 'c4', 'c5', 'c6', 'c7'])
  expect(shown(listCardE)).toHaveLength(10)
  expect(nestedSlots({ productId: 'only its id' }, fa, listCard)).toBeUndefined()
})
