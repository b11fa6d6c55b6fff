/*
 * Checks the request that `radioDefault` sends after a save, and that it sends none if no radio
 * column holds 1, be it number or text.
 */
import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { pageData } from '#app/common/page/page.ts'
import { call } from '#app/kit/cloud.ts'
import { col } from '#app/words/columns.ts'
import { radioDefault } from './default-mark.ts'

vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({}))

test('saving a record as the default unmarks all other records, and saving an ordinary record unmarks none', async () => {
  da.gid = 'G'
  const columns = [col('main', '', 'radio'), col('other', '', 'radio')]
  const fa = pageData({ tbname: 'T_test', tb_options: { tbname: '', listMode: [], columns } })
  await radioDefault(fa, { _id: 'a', main: 0, other: '0' })
  expect(call).not.toHaveBeenCalled()
  vi.mocked(call).mockResolvedValueOnce({})
  await radioDefault(fa, { _id: 'a', main: 1, other: '0' })
  // The 0 is meant for the other records: `_id` names the one that keeps its mark, and only the
  // marked column `main` needs clearing.
  expect(vi.mocked(call).mock.lastCall![1]).toMatchObject({
    M_action: 'MoRen',
    matchObj: { _id: 'a', gid: 'G' },
    contentObj: { main: 0 },
  })
})
