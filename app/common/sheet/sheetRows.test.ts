import { expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import { request } from '#app/common/request/request.ts'
import { call } from '#app/kit/cloud.ts'
import { getdataOld, upOldData } from './sheetRows.ts'

vi.mock('#app/common/request/request.ts', () => ({ request: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(async () => ({ data: { data: [] } })), TOKEN_KEY: '' }))

test('rows that are saved at the same time go into their own records', async () => {
  let confirmSignIn = (_isSignedIn: boolean) => {}
  vi.mocked(request).mockReturnValue(new Promise((resolve) => (confirmSignIn = resolve)))
  const fa = { ...pageData({ tbname: 'T_test', tb_options: { columns: [] } } as any), mainID: 'gid', optionid: 'ours' }
  const sheet = { fa, matchObj: { gid: 'ours' } } as any
  const work = [
    upOldData(sheet, '1', { name: '林', gid: 'ours' }),
    upOldData(sheet, '2', { name: '周', gid: 'ours' }),
    getdataOld(sheet),
  ]
  confirmSignIn(true)
  await Promise.all(work)
  expect(vi.mocked(call).mock.calls.map(([, datar]) => datar)).toMatchObject([
    { matchObj: { _id: '1', gid: 'ours' }, contentObj: { name: '林' } },
    { matchObj: { _id: '2', gid: 'ours' }, contentObj: { name: '周' } },
    { matchObj: { gid: 'ours' } },
  ])
})
