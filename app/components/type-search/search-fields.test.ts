/*
 * Checks how card slots become search fields, and how the bounds entered in them become a filter.
 */
import { expect, test } from 'vitest'
import { col, slot } from '#app/words/columns.ts'
import { emptyFields, filterOf } from './search-fields.ts'

const columns = [
  col('images', '图片', 'image'),
  col('name', '名称', 'text'),
  col('price', '价格', 'number'),
  col('size', '长度', 'digit'),
  col('made', '日期', 'calendar'),
]
/**
 * The blank slot and 'gone' match no column, and the second 'name' is a repeat, so eight slots
 * give five fields.
 */
const slots = ['images', 'name', '', 'name', 'price', 'size', 'made', 'gone'].map((id) => slot('其它', id, id))

test('an empty search form has a field for each column on the cards, and finds all records', () => {
  const fields = emptyFields(slots, columns)
  expect(fields.map((one) => one.colname)).toEqual(['images', 'name', 'price', 'size', 'made'])
  expect(filterOf(fields, columns)).toEqual({})
})

// A bound that is blank or not a number sets no limit: from '2' to 'x' leaves { $gte: 2 }, with
// the text as a number.
test.each([
  ['name', 'ab', '', { $regex: 'ab', $options: '$i' }],
  ['size', '', 5, { $lte: 5 }],
  ['size', 2, '', { $gte: 2 }],
  ['size', '2', 'x', { $gte: 2 }],
])('a search in the field %s from %j to %j finds only the records within', (colname, val, val1, condition) => {
  const fields = [{ ...slot('其它', '', colname), ind: columns.findIndex(({ id }) => id === colname), val, val1 }]
  expect(filterOf(fields, columns)).toEqual({ [colname]: condition })
})
