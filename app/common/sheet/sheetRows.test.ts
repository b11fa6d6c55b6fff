/*
 * Checks how a sheet loads pages of records and saves changes, with the server call and the
 * sign-in check replaced by mocks. `sheet` builds just enough state and grid for `setRows` and
 * `upOldData`, and `rows` builds a server reply. A test queues replies on `call`, runs the code,
 * and then looks at the grid, the state or the query that `call` received.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { pageData } from '#app/common/page/page.ts'
import { request } from '#app/common/request/request.ts'
import { call } from '#app/kit/cloud.ts'
import type { Doc } from '#model/request.ts'
import { getdataOld, setRows, storedRows, upOldData, type Cells, type SheetState } from './sheetRows.ts'

vi.mock('#app/common/request/request.ts', () => ({ request: vi.fn(async () => true) }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(async () => ({ data: { data: [] } })), TOKEN_KEY: '' }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))

const column = (id: string, type = 'text', more = {}) => ({ id, title: id.toUpperCase(), type, ...more })

function sheet(columns = [column('name'), column('color', 'autocomplete'), column('up_time'), column('_id')]) {
  const options = { columns, data: [['', '', '', '']] as Cells[] }
  const fa = pageData({ tbname: 'T_test', tb_options: { tbname: '', listMode: [], ...options } })
  // Inserts the row arrays themselves, not copies: `storedRows` finds a record by the identity of
  // its row.
  const put = vi.fn((at: number, rows: Cells[]) => options.data.splice(at, 0, ...rows))
  const state = { fa, matchObj: { gid: 'G' }, isLoad: 'more', loadMore: true, tbData: [] } as unknown as SheetState
  return { state, grid: { options, put } }
}

const rows = (...data: Doc[]) => ({ code: 200, data: { data, affectedDocs: data.length } })

beforeEach(() => {
  vi.mocked(call).mockClear()
  da.gid = 'G'
})

test('rows that are saved at the same time go into their own records', async () => {
  let confirmSignIn = (_isSignedIn: boolean) => {}
  // All three operations wait for this one promise, so they overlap, and each must keep its own id
  // and content until the sign-in is confirmed.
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

test('the next page of records is written below the filled rows, and no record appears twice', async () => {
  const { state, grid } = sheet()
  vi.mocked(call).mockResolvedValueOnce(rows({ _id: '1', name: 'one', color: 'red' }))
  await setRows('nn', state, '', grid, 0)
  // Record 1 comes again, as when new records shift the pages. `setRows` drops it by its id and
  // puts record 2 at place 1, the first row whose first cell is empty. Its missing colour becomes
  // an empty text, which is not added to the choices.
  vi.mocked(call).mockResolvedValueOnce(rows({ _id: '1', name: 'one' }, { _id: '2', name: 'two' }))
  await setRows('nn', state, '', grid, 0)
  expect(grid.options.data.map(([name]) => name)).toEqual(['one', 'two', ''])
  expect(grid.options.columns[1]).toMatchObject({ source: ['red'] })
  expect(storedRows.get(grid.options.data[1]!)?.record._id).toBe('2')
})

test('a failed load can be tried again', async () => {
  const { state, grid } = sheet()
  vi.mocked(call).mockRejectedValueOnce(new Error('offline'))
  // `getdataOld` throws before it sets `isLoad`, so the `finally` block of `setRows` has to turn
  // 'loading' back into 'more'.
  await expect(setRows('nn', state, '', grid, 0)).rejects.toBe(false)
  expect(state).toMatchObject({ loadMore: true, isLoad: 'more' })
})

test.each([
  [
    'a record that is changed in the sheet gets the time of the change',
    'T_Product',
    { name: 'x' },
    { name: 'x', up_time: expect.any(Number) },
  ],
  ['a worker who is changed in the sheet keeps his day of hiring', 'T_staff', { name: 'x' }, { name: 'x' }],
  ['a day of hiring that the user types is saved as it is', 'T_staff', { up_time: 5 }, { up_time: 5 }],
])('%s, also with column settings from an older app', async (_, tbname, content, contentObj) => {
  // This `up_time` column lacks `typed`, as in old settings. `upOldData` must therefore decide by
  // the table's description, found through `fa.tbname`, whether to add the current time.
  const { state } = sheet([column('name'), column('up_time', 'calendar')])
  state.fa.tbname = tbname
  vi.mocked(call).mockResolvedValueOnce({})
  await upOldData(state, 'a', content)
  const [, datar] = vi.mocked(call).mock.lastCall as [string, Doc]
  expect(datar.contentObj).toEqual(contentObj)
})
