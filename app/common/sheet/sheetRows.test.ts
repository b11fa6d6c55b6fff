import { expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import { request } from '#app/common/request/request.ts'
import { call } from '#app/kit/cloud.ts'
import { getdataOld, upOldData } from './sheetRows.ts'

vi.mock('#app/common/request/request.ts', () => ({ request: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(async () => ({ data: { data: [] } })), TOKEN_KEY: '' }))

test('a page of records is asked for as such, also when a row is saved while both wait to learn who is signed in', async () => {
  let answer = (_isSignedIn: boolean) => {}
  vi.mocked(request).mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const fa = {
    ...pageData({ tbname: 'T_test', tb_options: { columns: [] } } as any),
    mainID: 'gid',
    Col: { _id: '1', gid: 'ours' },
  }
  const sheet = { fa, matchObj: {} } as any
  const saved = upOldData(sheet)
  sheet.matchObj = { gid: 'ours' }
  const loaded = getdataOld(sheet)
  answer(true)
  await Promise.all([saved, loaded])
  expect(vi.mocked(call).mock.calls.map(([, datar]) => (datar as any).matchObj)).toEqual([
    { _id: '1', gid: 'ours' },
    { gid: 'ours' },
  ])
})
