/*
 * Checks which column `unreadNumber` returns for a record, if any.
 */
import { expect, test } from 'vitest'
import { col, digits } from '#app/words/columns.ts'
import { unreadNumber } from './unread.ts'

const columns = [
  col('name', '名称', 'text'),
  col('price', '单价', 'number', { defaultVal: 1.5 }),
  col('late', '迟到分钟', 'text', digits),
  col('cost', '成本', 'number', { readOnly: true }),
]

// An empty price counts as not filled in, a name may hold any text, and '10%' passes in `cost`
// because the user cannot edit that column.
test.each([
  [{ price: '1.5万' }, 'price'],
  [{ price: '3.5', late: '10' }, undefined],
  [{ late: '十' }, 'late'],
  [{ price: '', name: '三块' }, undefined],
  [{ cost: '10%' }, undefined],
])('of %j the user has to correct %j', (record, id) => {
  expect(unreadNumber(record, columns)?.id).toBe(id)
})
