/*
 * Checks four steps on plain records: filling empty fields from the columns, picking out what has
 * changed, tidying refused values, and joining lines with the records they refer to. The tests
 * share one list of columns, whose defaults include 0 and an empty array. No form or server takes
 * part.
 */
import { expect, test } from 'vitest'
import { col } from '#model/columns.ts'
import { da } from '#app/common/data/da.ts'
import { changes, fillDefaults, joinLines, tidy } from './record.ts'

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
  ['a stored price of nothing stays', { price: 0 }, { price: 0 }],
  ['a refused text counts as empty', { name: 0, type: 0 }, { name: '', type: '商品' }],
  ['what is there stays', { type: '自定义', price: '0' }, { type: '自定义', price: '0' }],
])('%s', (_, record, filled) => {
  // No column carries a default for `gid`, so the 'ours' expected below has to come from here.
  da.gid = 'ours'
  expect(fillDefaults({ _id: '', ...record }, columns)).toMatchObject({ ...filled, gid: 'ours', _id: '' })
})

test('the field that the user has just emptied stays empty, and defaults are not shared', () => {
  const [one, other] = [fillDefaults({ type: '' }, columns, ['type']), fillDefaults({}, columns)]
  expect(one.type).toBe('')
  // If both records held the array of the column itself, this line would turn up in the other one,
  // too.
  one.detail.push({})
  expect(other.detail).toEqual([])
})

test('only what the form has changed is sent: a colleague may have changed the rest', () => {
  const loaded = { name: '纸', price: 0, main: 0, files: [{ path: 'a' }], color: 'red', size: '' }
  // A number that goes from 0 to '' is no change, and neither is a new array with equal content. A
  // text that is emptied, or an empty one that becomes '0', is a change.
  const record = { name: '纸板', price: '', main: '', files: [{ path: 'a' }], color: '', size: '0' }
  expect(changes(record, loaded)).toEqual({ name: '纸板', color: '', size: '0' })
})

test('a refused text is stored as none, and so is what is no number in a field for numbers', () => {
  expect(tidy({ name: 'x', price: '三块' }, columns)).toEqual({ name: 'x', price: '' })
  expect(tidy({ name: 0, price: '3.5' }, columns)).toEqual({ name: '', price: '3.5' })
  expect(tidy({ main: 0, price: 0 }, columns)).toEqual({ main: 0, price: 0 })
})

test('each line gets its own copy of what it refers to, in whatever order the records come', () => {
  const paper = { _id: 'p', name: '纸', productId: 'm' }
  // Paper is found in `quote`, and its own `productId` 'm' leads on to `quote1`. An id without a
  // record stays a bare id.
  const record = joinLines({
    _id: 'v',
    detail: [{ productId: 'p' }, { productId: 'b' }, { productId: 'p' }, { productId: 'gone' }, { productId: '' }],
    quote: [{ _id: 'b', name: '盒' }, paper],
    quote1: [{ _id: 'm', name: '木浆' }],
  })
  const whole = { _id: 'p', name: '纸', productId: { _id: 'm', name: '木浆' } }
  expect(record.detail.map((line: any) => line.productId)).toEqual([whole, { _id: 'b', name: '盒' }, whole, 'gone', ''])
  // Two lines with the same goods must not share one object, or a change in one would show in the
  // other.
  expect(record.detail[0].productId).not.toBe(record.detail[2].productId)
  expect(Object.keys(record)).toEqual(['_id', 'detail'])
})
