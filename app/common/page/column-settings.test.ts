import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { pageData } from './page.ts'
import { da } from '#app/common/data/da.ts'
import { getTable, setTable } from './column-settings.ts'
import { setRows, storedRows, upOldData } from '#app/common/sheet/sheetRows.ts'
import type { Cells, SheetState } from '#app/common/sheet/sheetRows.ts'

const call = vi.hoisted(() => vi.fn<(name: string, datar: Doc) => Promise<Doc>>())
const toast = vi.hoisted(() => vi.fn())
vi.mock('#app/kit/cloud.ts', () => ({ call, TOKEN_KEY: '' }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast, modal: vi.fn() }))
vi.mock('#app/kit/storage.ts', () => ({ getStorage: vi.fn(), setStorage: vi.fn(), removeStorage: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ request: async () => true, zuvData: vi.fn() }))

const column = (id: string, type = 'text', more = {}) => ({ id, title: id.toUpperCase(), type, ...more })

function sheet(columns = [column('name'), column('color', 'autocomplete'), column('up_time'), column('_id')]) {
  const options = { columns, data: [['', '', '', '']] as Cells[] }
  const fa = pageData({ tbname: 'T_test', tb_options: { tbname: '', listMode: [], ...options } })
  const put = vi.fn((at: number, rows: Cells[]) => options.data.splice(at, 0, ...rows))
  const state = { fa, matchObj: { gid: 'G' }, isLoad: 'more', loadMore: true, tbData: [] } as unknown as SheetState
  return { state, fa, grid: { options, put } }
}

const rows = (...data: Doc[]) => ({ code: 200, data: { data, affectedDocs: data.length } })

beforeEach(() => {
  call.mockReset()
  toast.mockReset()
  da.gid = 'G'
})

test('a second save of column settings changes those that the company has', async () => {
  const { state } = sheet()
  call.mockResolvedValueOnce(rows({ _id: 'kept' })).mockResolvedValueOnce({ code: 200, data: { updated: 1 } })
  expect(await setTable('TianJia', state)).toBe(true)
  expect(call.mock.lastCall![1]).toMatchObject({
    M_action: 'XiuGai',
    matchObj: { _id: 'kept', gid: 'G' },
    contentObj: { tbname: 'T_test', tb_options: { data: [], columns: expect.any(Array) } },
  })
  expect(toast).toHaveBeenCalledWith('操作成功!')
})

test.each([
  ['an update that found nothing', { code: 200, data: { updated: 0 } }],
  ['a refusal', new Error('refused')],
])('the user does not read that his settings are saved after %s', async (_, answer) => {
  call.mockResolvedValueOnce(rows({ _id: 'kept' }))
  if (answer instanceof Error) call.mockRejectedValueOnce(answer)
  else call.mockResolvedValueOnce(answer)
  expect(await setTable('XiuGai', sheet().state)).toBe(false)
  expect(toast).not.toHaveBeenCalled()
})

test('without saved settings the columns stay as the table describes them', async () => {
  const { state, fa } = sheet()
  const own = fa.tb_options
  call.mockResolvedValueOnce(rows())
  expect(await getTable(state)).toBe(false)
  expect(fa.tb_options).toBe(own)
  call.mockResolvedValueOnce(rows({ tb_options: { columns: [] } }))
  expect(await getTable(state)).toBe(true)
  expect(fa.tb_options).toEqual({ columns: [] })
})

test.each([false, true])(
  'a worker who may not see the accounts changes the settings, and his colleagues see them as before: %j',
  async (isHidden) => {
    const { state, fa } = sheet([column('name'), column('payAccount', 'array', { hidden: isHidden })])
    fa.tbname = 'T_staff'
    const hidden = () => fa.tb_options!.columns.map((one) => one.hidden ?? false)
    const permission = { look: true, add: false, edit: false, del: false }
    da.staffData = { position_fid: { permission: [{ tbname: 'T_staff', permission }] } }
    call.mockResolvedValue(rows())
    await getTable(state)
    expect(hidden()).toEqual([false, isHidden])
    da.staffData = { position_fid: { permission: [] } }
    for (const _ of ['first', 'again']) await getTable(state)
    expect(hidden()).toEqual([false, true])
    await setTable('TianJia', state)
    const [, { contentObj }] = call.mock.lastCall!
    expect(contentObj.tb_options.columns).toMatchObject([{ id: 'name' }, { id: 'payAccount', hidden: isHidden }])
    da.staffData = ''
  },
)

test('the next page of a sheet follows its used rows, and repeats none', async () => {
  const { state, grid } = sheet()
  call.mockResolvedValueOnce(rows({ _id: '1', name: 'one', color: 'red' }))
  await setRows('nn', state, '', grid, 0)
  call.mockResolvedValueOnce(rows({ _id: '1', name: 'one' }, { _id: '2', name: 'two' }))
  await setRows('nn', state, '', grid, 0)
  expect(grid.options.data.map(([name]) => name)).toEqual(['one', 'two', ''])
  expect(grid.options.columns[1]).toMatchObject({ source: ['red'] })
  expect(storedRows.get(grid.options.data[1]!)?.record._id).toBe('2')
})

test('a failed load can be tried again', async () => {
  const { state, grid } = sheet()
  call.mockRejectedValueOnce(new Error('offline'))
  await expect(setRows('nn', state, '', grid, 0)).rejects.toBe(false)
  expect(state).toMatchObject({ loadMore: true, isLoad: 'more' })
})

test.each([
  [
    'a record that is changed in the sheet gets the time of the change',
    {},
    { name: 'x' },
    { name: 'x', up_time: expect.any(Number) },
  ],
  ['a date that users type stays when another field is changed', { typed: true }, { name: 'x' }, { name: 'x' }],
  ['a date that a user types is saved as it is', { typed: true }, { up_time: 5 }, { up_time: 5 }],
])('%s', async (_, more, content, contentObj) => {
  const { state } = sheet([column('name'), column('up_time', 'calendar', more)])
  call.mockResolvedValueOnce({})
  await upOldData(state, 'a', content)
  expect(call.mock.lastCall![1].contentObj).toEqual(contentObj)
})
