/*
 * Checks the helpers that fill a record with defaults, find its changes and join the records its
 * lines refer to. They share a notion of emptiness that differs by purpose: a 0 counts as filled
 * when a new record gets its defaults, but as empty when fields are refilled or two versions are
 * compared. Several helpers change the record they are given, so the tests also check that nothing
 * is shared between records or lines.
 */
import { expect, test } from 'vitest'
import { col } from '#app/words/columns.ts'
import { moneyLines } from '#app/words/money-tables.ts'
import { da } from '#app/common/data/da.ts'
import { changes, fillDefaults, joinLines, refill } from './record.ts'

const columns = [
  col('name', '名称', 'text'),
  col('type', '类型', 'autocomplete', { defaultVal: '商品' }),
  col('price', '单价', 'number', { defaultVal: 1.5 }),
  col('detail', '明细', 'cardArray', { defaultVal: [] }),
  col('main', '主要', 'radio', { defaultVal: 0 }),
  col('gid', '集团ID', 'text'),
  col('_id', '_ID', 'text'),
]

test.each([
  ['an empty field gets its default', {}, { type: '商品', price: 1.5, detail: [], main: 0 }],
  ['a price of 0 stays', { price: 0 }, { price: 0 }],
  ['filled fields stay', { type: '自定义', price: '0' }, { type: '自定义', price: '0' }],
])('a new record: %s', (_, record, filled) => {
  // `gid` has no default in its column: it is read from `da` at the moment of filling, so it has
  // to be set first.
  da.gid = 'ours'
  expect(fillDefaults({ _id: '', ...record }, columns)).toMatchObject({ ...filled, gid: 'ours', _id: '' })
})

test('a change of one new record leaves the defaults of the next one as they are', () => {
  const [one, other] = [fillDefaults({}, columns), fillDefaults({}, columns)]
  // The default of `detail` is one list held by the column. Without a copy for each record, this
  // push would end up in that list and in the other record.
  one.detail.push({})
  expect(other.detail).toEqual([])
})

// Here a quantity of '0' counts as empty and becomes '1'. While the user types in `quantity`, only
// the unit is refilled, and `name` stays empty since it is not marked for refilling.
test.each([
  [{ quantity: '', unit: '', name: '' }, '', { quantity: '1', unit: '笔', name: '' }],
  [{ quantity: '0', unit: '件' }, '', { quantity: '1', unit: '件' }],
  [{ quantity: '', unit: '' }, 'quantity', { quantity: '', unit: '笔' }],
  [{ quantity: 2, unit: '笔' }, '', { quantity: 2, unit: '笔' }],
])('an empty quantity or unit gets its default, unless the user types there: %j, %j, %j', (line, focused, filled) => {
  const record = { ...line }
  const { columns } = moneyLines('+', 'T_outProduct').tb_options
  // The return value must be true exactly if something was filled in, so the last row, which is
  // complete, expects false.
  expect(refill(record, columns, focused)).toBe(JSON.stringify(line) !== JSON.stringify(filled))
  expect(record).toEqual(filled)
})

test('a field has changed if it means something else, and not if it is only written differently', () => {
  const loaded = { name: '纸', price: 0, main: 0, files: [{ path: 'a', size: 1 }], color: 'red', size: '' }
  // the form shows a price of 0 as empty, and the database returns `path` and `size` in any order: these are no changes
  const record = { name: '纸板', price: '', main: '', files: [{ size: 1, path: 'a' }], color: '', size: '0' }
  // An emptied color is a change, since only one side is empty. The text '0' also differs from '':
  // only the number 0 counts as empty in this comparison.
  expect(changes(record, loaded)).toEqual({ name: '纸板', color: '', size: '0' })
})

test('each line gets its own copy of the record that it names, in whatever order the server sends them', () => {
  const paper = { _id: 'p', name: '纸', productId: 'm' }
  // `quote` holds the records that lines name, `quote1` the goods that those records name in turn:
  // the line's p becomes the paper, and the paper's m becomes the pulp. An id without a match,
  // such as gone, stays as it is.
  const record = joinLines({
    _id: 'v',
    detail: [{ productId: 'p' }, { productId: 'b' }, { productId: 'p' }, { productId: 'gone' }, { productId: '' }],
    quote: [{ _id: 'b', name: '盒' }, paper],
    quote1: [{ _id: 'm', name: '木浆' }],
  })
  const whole = { _id: 'p', name: '纸', productId: { _id: 'm', name: '木浆' } }
  expect(record.detail.map((line: any) => line.productId)).toEqual([whole, { _id: 'b', name: '盒' }, whole, 'gone', ''])
  // Both lines name p, but a change to the article on one must not reach the other.
  expect(record.detail[0].productId).not.toBe(record.detail[2].productId)
  expect(Object.keys(record)).toEqual(['_id', 'detail'])
})
