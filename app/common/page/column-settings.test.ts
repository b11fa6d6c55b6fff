/*
 * Checks how column settings are loaded, saved and deleted, with the server, dialogs and storage
 * replaced. Each test queues the server's answers in the order of the expected requests, a lookup
 * first and then the change. It then compares the request sent, the message shown, or the columns
 * left in the page data. The tests share `da`, so what one sets there lasts until it is set again.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { pageData } from './page.ts'
import { da } from '#app/common/data/da.ts'
import { askToDeleteSettings, getTable, setTable } from './column-settings.ts'

/**
 * Vitest moves `vi.mock` above the imports, so the functions that its factories use must be
 * hoisted as well, or they would not exist yet.
 */
const call = vi.hoisted(() => vi.fn<(name: string, datar: Doc) => Promise<Doc>>())
const toast = vi.hoisted(() => vi.fn())
vi.mock('#app/kit/cloud.ts', () => ({ call, TOKEN_KEY: '' }))
// `modal` answers true, as if the user had confirmed the question, so a deletion goes ahead.
vi.mock('#app/kit/dialogs.ts', () => ({ toast, modal: vi.fn(async () => true) }))
vi.mock('#app/kit/storage.ts', () => ({ getStorage: vi.fn(), setStorage: vi.fn(), removeStorage: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ request: async () => true, zuvData: vi.fn() }))

const column = (id: string, type = 'text', more = {}) => ({ id, title: id.toUpperCase(), type, ...more })

const sheet = (columns = [column('name')]) => ({
  fa: pageData({ tbname: 'T_test', tb_options: { tbname: '', listMode: [], columns } }),
})

/**
 * An answer to a lookup; `rows()` without arguments means that nothing was found.
 */
const rows = (...data: Doc[]) => ({ code: 200, data: { data, affectedDocs: data.length } })

beforeEach(() => {
  // A reset also drops queued answers that a test did not use, which would otherwise be given to
  // the next one.
  call.mockReset()
  toast.mockReset()
  da.gid = 'G'
})

test('saving column settings replaces the company’s earlier ones', async () => {
  const state = sheet()
  // The lookup finds a record, so the 'TianJia' asked for below is sent as 'XiuGai' with the id of
  // that record.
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
])('after %s the user does not read that his settings are saved', async (_, answer) => {
  call.mockResolvedValueOnce(rows({ _id: 'kept' }))
  // An `Error` in the table stands for a rejected request, anything else for an answer.
  if (answer instanceof Error) call.mockRejectedValueOnce(answer)
  else call.mockResolvedValueOnce(answer)
  expect(await setTable('XiuGai', sheet())).toBe(false)
  expect(toast).not.toHaveBeenCalled()
})

test.each([
  ['are deleted', [rows({ _id: 'kept' }), { code: 200, data: { affectedDocs: 1 } }], '操作成功!'],
  ['do not exist', [rows()], '没有列配置记录!'],
  ['stay, because the server refuses', [rows({ _id: 'kept' }), new Error('refused')], '列配置没有删除，请重试！'],
  ['cannot be looked up', [new Error('offline')], '列配置没有删除，请重试！'],
])('a user who deletes column settings is told if they %s', async (_, answers, message) => {
  for (const answer of answers)
    if (answer instanceof Error) call.mockRejectedValueOnce(answer)
    else call.mockResolvedValueOnce(answer)
  // This is true in all four cases, even when the deletion fails. The outcome shows only in the
  // message, which may come later, hence the wait; comparing all calls also proves that there is
  // just one message.
  expect(await askToDeleteSettings(sheet())).toBe(true)
  await vi.waitFor(() => expect(toast.mock.calls).toEqual([[message]]))
})

test('without saved settings the columns stay as the table describes them', async () => {
  const state = sheet()
  const { fa } = state
  const own = fa.tb_options
  call.mockResolvedValueOnce(rows())
  expect(await getTable(state)).toBe(false)
  // `toBe` compares identity: the options must be the very same object, not an equal copy.
  expect(fa.tb_options).toBe(own)
  call.mockResolvedValueOnce(rows({ tb_options: { columns: [] } }))
  expect(await getTable(state)).toBe(true)
  expect(fa.tb_options).toEqual({ columns: [] })
})

test.each([false, true])(
  'a worker who can’t see the account column saves column settings: for his colleagues that column stays as it was (hidden: %j)',
  async (isHidden) => {
    const state = sheet([column('name'), column('payAccount', 'array', { hidden: isHidden })])
    const { fa } = state
    fa.tbname = 'T_staff'
    const hidden = () => fa.tb_options!.columns.map((one) => one.hidden ?? false)
    const permission = { look: true, add: false, edit: false, del: false }
    da.staffData = { position_fid: { permission: [{ tbname: 'T_staff', permission }] } }
    // Each request finds nothing, so the columns come from the table itself and the save adds a
    // record.
    call.mockResolvedValue(rows())
    await getTable(state)
    expect(hidden()).toEqual([false, isHidden])
    da.staffData = { position_fid: { permission: [] } }
    // Loads twice, because the second load meets a column that the first has already hidden for
    // this user and must not take that for the table's own setting.
    for (const _ of ['first', 'again']) await getTable(state)
    expect(hidden()).toEqual([false, true])
    await setTable('TianJia', state)
    const [, { contentObj }] = call.mock.lastCall!
    // With `isHidden` false, the worker sees [false, true], yet false is saved for the account
    // column.
    expect(contentObj.tb_options.columns).toMatchObject([{ id: 'name' }, { id: 'payAccount', hidden: isHidden }])
    // `beforeEach` resets only `gid`, so the staff record has to be cleared here.
    da.staffData = ''
  },
)
