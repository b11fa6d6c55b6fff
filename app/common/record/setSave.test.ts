/*
 * Drives `setSave` through a mocked `call`: each test queues the server's answers in order, then
 * looks at the form, the messages and the payloads that were sent. A rejection with status 0 plays
 * a lost answer, after which the next call is the question with `asks: true`. The sign-in check
 * `request` succeeds in each test, so a save always gets as far as `call` unless the form itself
 * is refused.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { tableAt } from '#app/tables.ts'
import { NOT_STORED, type Doc } from '#model/request.ts'
import { OVERTAKEN } from '#model/voucher.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { pageData } from '#app/common/page/page.ts'
import { MAYBE_STORED } from '#app/common/request/failure.ts'
import { setSave } from './setSave.ts'

vi.mock('#app/kit/dialogs.ts', () => ({
  toast: vi.fn(),
  modal: vi.fn(async () => true),
}))
// Only `call` is replaced. `setSave` needs the real `CloudError` and `isRefused` to tell a refusal
// from a lost answer.
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ request: async () => true, zuvData: vi.fn() }))

const route = 'pages/tabbar/tabbar-5/group/production/outProduct'
/**
 * The columns of the real tables matter here: `refusalOf` checks the form against them, and the
 * message about a changed number takes its title from them.
 */
const fa = Object.assign(pageData(tableAt(route)), { detail: pageData(tableAt(`${route}/detail`)) })
const goods = { _id: 'paper', existCount: 5 }
const line = (): Doc => ({ productId: { ...goods }, quantity: 2, unit: '张', unitPrice: 1 })
const delivery = (): Doc => ({ supplier_fid: 'a', outNumber: 'SPCK25011001', detail: [line()] })
/**
 * `call` gets a name and a payload; this is the payload of the call at that index, counted from 0.
 */
const sent = (at: number) => vi.mocked(call).mock.calls[at]![1] as Doc
const answer = (record: Doc = {}) => ({
  id: 'v1',
  record: { save_key: 'k', ...record },
  lines: [{ _id: 'l1', oldQuantity: 2, productId: { _id: 'paper', existCount: 3 } }],
  messages: [],
})

beforeEach(() => {
  // `mockReset` also drops queued and standing answers of the last test. `modal` is only cleared
  // and so goes on answering true. `toast` keeps its old calls, which is why the tests look at its
  // last one.
  vi.mocked(call).mockReset()
  vi.mocked(modal).mockClear()
})

test('after a save the form has the ids and the stock that the server has stored', async () => {
  const record = delivery()
  vi.mocked(call).mockResolvedValueOnce(answer())
  expect(await setSave(fa, record, 'edit')).toBe('v1')
  expect(record).toMatchObject({
    _id: 'v1',
    save_key: 'k',
    detail: [{ _id: 'l1', oldQuantity: 2, productId: { existCount: 3 } }],
  })
  // The goods travel as their id, while the form keeps the whole object with its stock.
  expect(sent(0)).toMatchObject({ tbname: 'T_outProduct', record: { detail: [{ productId: 'paper' }] } })
  // The answer contains no `outNumber`, so there is no changed number to report.
  expect(modal).not.toHaveBeenCalled()
})

test('if the server gives a record a different number than the form showed, the user is told', async () => {
  const record = delivery()
  vi.mocked(call).mockResolvedValueOnce(answer({ outNumber: 'SPCK25011002' }))
  await setSave(fa, record)
  // The record already has the new number when the message is made; the old one comes from the
  // copy that `sendSave` took before sending.
  expect(record.outNumber).toBe('SPCK25011002')
  expect(modal).toHaveBeenCalledWith(
    expect.objectContaining({ content: '出库单号 SPCK25011001 已被使用，改为 SPCK25011002' }),
  )
})

test('two taps save once', async () => {
  const record = delivery()
  vi.mocked(call).mockResolvedValue(answer())
  // The first call marks the form as being saved before it waits for anything, so the second finds
  // the mark and returns `undefined`.
  expect(await Promise.all([setSave(fa, record), setSave(fa, record)])).toEqual(['v1', undefined])
  expect(call).toHaveBeenCalledOnce()
})

const lost = new CloudError('连接失败', 0)

test('when the answer to a save is lost, the phone asks the server what was stored, and the form gets the new number and ids', async () => {
  const record = delivery()
  vi.mocked(call)
    .mockRejectedValueOnce(lost)
    .mockResolvedValueOnce(answer({ outNumber: 'SPCK25011002' }))
  expect(await setSave(fa, record)).toBe('v1')
  // The question repeats the whole payload, so it carries the `saveKey` of the lost save.
  expect(sent(1)).toEqual({ ...sent(0), asks: true })
  expect([record.outNumber, record.detail[0]._id]).toEqual(['SPCK25011002', 'l1'])
})

test('the user reads that a lost save is not stored, and saves again', async () => {
  const record = delivery()
  // Status 410 in reply to the question is the one refusal that proves the save is not stored;
  // `getAnswer` then forgets the unanswered save.
  vi.mocked(call).mockRejectedValueOnce(lost).mockRejectedValueOnce(new CloudError(NOT_STORED, 410))
  expect(await setSave(fa, record)).toBeUndefined()
  expect(toast).toHaveBeenLastCalledWith(NOT_STORED)
  vi.mocked(call).mockResolvedValueOnce(answer())
  expect(await setSave(fa, record)).toBe('v1')
  // With nothing left unanswered, `saveVoucher` prepares a new payload under a new key.
  expect(sent(2).saveKey).not.toBe(sent(0).saveKey)
})

// 403: the user has lost his right to these records. His save may have been stored before that.
test.each([0, 403])(
  'a save without an answer (%i) is perhaps stored: the user is told so, and his next tap sends the same save again',
  async (status) => {
    const record = delivery()
    vi.mocked(call)
      .mockRejectedValueOnce(lost)
      .mockRejectedValueOnce(new CloudError('连接失败', status))
      .mockRejectedValue(lost)
    await expect(setSave(fa, record)).rejects.toBe(false)
    expect(toast).toHaveBeenLastCalledWith(`连接失败\n${MAYBE_STORED}`)
    await expect(setSave(fa, record)).rejects.toBe(false)
    // Calls 0 and 1 were the save and its question. The record still holds the unanswered payload,
    // so call 2 repeats call 0, without `asks`.
    expect(sent(2)).toEqual(sent(0))
  },
)

test('the form learns which record a colleague has saved meanwhile', async () => {
  // The third argument becomes `agree`, which here carries the id of the overtaken record. It goes
  // to the callback, and no question is shown.
  vi.mocked(call).mockRejectedValueOnce(new CloudError(OVERTAKEN, 409, ['v1']))
  const overtaken = vi.fn()
  expect(await setSave(fa, delivery(), 'edit', {}, overtaken)).toBeUndefined()
  expect(overtaken.mock.calls).toEqual([['v1']])
})

test.each([
  [{ supplier_fid: '' }, '操作终止，客户不存在'],
  [{ detail: [{ ...line(), unit: '' }] }, '操作被取消，第1项内容不完整'],
])('%j is refused without a request', async (fault, message) => {
  // `refusalOf` finds the fault before `sendSave` runs. Lines are counted from 1 for the user, so
  // index 0 is 第1项.
  expect(await setSave(fa, { ...delivery(), ...fault })).toBeUndefined()
  expect(toast).toHaveBeenLastCalledWith(message)
  expect(call).not.toHaveBeenCalled()
})

test('the user reads a refusal in the server’s words', async () => {
  vi.mocked(call).mockRejectedValueOnce(new CloudError('不能删除已经被使用的记录', 409))
  expect(await setSave(fa, { _id: 'v1' }, 'delete')).toBeUndefined()
  expect(toast).toHaveBeenLastCalledWith('不能删除已经被使用的记录')
  expect(sent(0)).toMatchObject({ mode: 'delete', record: { _id: 'v1' } })
})

test.each([
  ['yes', true, 'v1', 2],
  ['no', false, undefined, 1],
])('the server asks the user before it saves, and he says %s', async (_, isAgreed, expected, calls) => {
  vi.mocked(call)
    .mockRejectedValueOnce(new CloudError('已有结算，是否继续？', 409, ['run']))
    .mockResolvedValue(answer())
  vi.mocked(modal).mockResolvedValueOnce(isAgreed)
  expect(await setSave(fa, delivery())).toBe(expected)
  expect(modal).toHaveBeenCalledWith(expect.objectContaining({ content: '已有结算，是否继续？' }))
  expect(call).toHaveBeenCalledTimes(calls)
  // Consent sends the same payload once more with the keys from `agree` added. After a no,
  // `askUser` returns `undefined` and the first call remains the only one.
  if (isAgreed) expect(sent(1)).toEqual({ ...sent(0), agreed: ['run'] })
})
