/*
 * Checks that `loadReferred` filters by the company of the page it is given and not by `da.gid`,
 * which the test sets to another value first. The request and the page lookup are mocked, so only
 * the filter and the entry left in `fa.referred` count.
 */
import { expect, test, vi } from 'vitest'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { loadReferred } from './referred.ts'

vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(async () => [{ _id: 'leave-1' }]) }))
vi.mock('#app/common/page/page.ts', () => ({ pageDataOf: () => ({ mainID: 'gid' }) }))

test('a page that was opened in one company loads records of that company, also after the user has changed to another company', async () => {
  da.gid = 'next'
  // `cardTbnameIn` names the field of a row that holds its table; without it `loadReferred`
  // returns before any request.
  const columns = [{ id: 'productId', title: '', type: 'cardObj', cardTbnameIn: 'tbname' }]
  const fa = { gid: 'first', tb_options: { columns } } as unknown as PageData
  await loadReferred(fa, [{ productId: 'leave-1', tbname: 'T_holiday' }])
  expect(rowsOf).toHaveBeenCalledWith(
    expect.objectContaining({ tbname: 'T_holiday', matchObj: { _id: { $in: ['leave-1'] }, gid: 'first' } }),
  )
  expect(fa.referred).toHaveProperty('leave-1')
})
