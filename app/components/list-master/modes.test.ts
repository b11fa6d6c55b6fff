import { expect, test } from 'vitest'
import { slot } from '#app/words/columns.ts'
import { totalsOf } from './modes.ts'

test('a counterparty total sums amounts, counts items and spans their dates', () => {
  const slots = ['images', 'supplier', '', 'type', 'names', 'amount', 'register_date'].map((id) => slot('其它', id, id))
  expect(totalsOf(slots, '加工款')).toEqual({
    _id: '$supplier_fid',
    supplier: { $first: '$supplier' },
    p_ids: { $sum: 1 },
    type: { $first: '加工款' },
    names: { $first: '$names' },
    amount: { $sum: '$amount' },
    startDate: { $min: '$register_date' },
    endDate: { $max: '$register_date' },
  })
})
