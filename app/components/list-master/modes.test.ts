/*
 * Runs the `load` of two modes on the tables of real pages and compares the query they return,
 * without sending it. `totalsOf` is pure and gets made-up slots. The modes read the shared `da`,
 * so a test has to set it first.
 */
import { expect, test } from 'vitest'
import { slot } from '#app/words/columns.ts'
import { da } from '#app/common/data/da.ts'
import goods from '#app/pages/tabbar/tabbar-5/group/production/product/data.ts'
import lines from '#app/pages/tabbar/tabbar-5/group/production/outProduct/detail/data.ts'
import { modeOf, totalsOf } from './modes.ts'
import { testList } from './testing.ts'

test.each([
  ['1', { _id: { $nin: ['there'] }, gid: 'us' }, 'moved_time'],
  ['', { gid: 'us' }, undefined],
])(
  'sign %j: only a list for picking (sign 1) leaves out the goods that the form has already, and begins with the goods whose stock changed last',
  async (sign, matchObj, sortText) => {
    Object.assign(da, { ninIdArr: ['there'], gid: 'us' })
    // `ownRows` takes only the list, so the option `us` has no influence here; `sign` decides
    // about `$nin` and `sortText`.
    const query = await modeOf('editId').load!(testList(goods, { sign }), 'us')
    expect(query).toMatchObject({ matchObj })
    expect(query!.sortText).toBe(sortText)
    da.ninIdArr = []
  },
)

test('the list of a delivery’s lines asks the server what its articles were called when they were sold', async () => {
  // The option becomes the `sid` of the filter.
  const query = await modeOf('ListSid').load!(testList(lines), 'delivery')
  expect(query).toMatchObject({ matchObj: { sid: 'delivery' }, projectObj: { sold: 1 } })
})

test('the server sums up a partner’s deliveries, counts them (p_ids), and finds the dates of the first and the last one', () => {
  // Seven slots give eight keys: `images` and the empty one add none, `supplier` adds three and
  // `register_date` two.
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
