/*
 * Tests the checks by two routes: by name, as a column's settings call them through `callByName`
 * and `runsOn`, and directly on `check`, as pages do. Dialogs and the cloud are mocked, so a test
 * reads what the user is told from `toast` or `modal`, and sets the server's answer itself.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { call } from '#app/kit/cloud.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { da } from '../data/da.ts'
import { callByName, runsOn } from './byName.ts'
import { check } from './index.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn(), modal: vi.fn() }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn() }))

beforeEach(() => check.getFuns())
// Forgets the calls, so that a test which expects no message isn't disturbed by those of the test
// before it.
afterEach(() => void vi.clearAllMocks())

test('pages pass the parameters of a check in order', () => {
  expect(check.isNumRange(5, 1, 3)).toMatchObject({ result: false, msg: '请输入 1~3之间的值' })
  expect(check.formatDate('2025-06-05', 'MM-DD').data).toBe('06-05')
})

// The defaults are 3 and 9, and a column's own value goes first: with a `minNum` of 1 the value 2
// passes. A 0 or an empty text counts as not set, so the third row falls back to 3~9 and refuses
// 2. The name `constructor`, which plain objects inherit, must not be taken for a check.
test.each([
  ['isNumRange', { minNum: 1 }, 0, '请输入 1~9之间的值'],
  ['isNumRange', { minNum: 1 }, 10, '请输入 1~9之间的值'],
  ['isNumRange', { minNum: 0, maxNum: '' }, 2, '请输入 3~9之间的值'],
  ['isNumRange', { minNum: 1 }, 2, true],
  ['isNumber', undefined, '', true],
  ['checkFile', {}, 'a.txt', true],
  ['constructor', {}, 1, undefined],
  ['isDateTime', {}, 1, undefined],
])('the check %s with %j says of %j: %j', async (name, param, str, expected) => {
  const answer = await callByName({ name, param: param as any }, { str, minNum: 3, maxNum: 9 })
  // Folds the answer into one value: undefined for an unknown check, true for a pass, otherwise
  // the message of the refusal.
  expect(answer && (answer.result || answer.msg)).toBe(expected)
})

test('until the server’s catalogue has arrived, the app uses its own', async () => {
  // An empty text is falsy, so `callByName` turns to `checkCatalogue`.
  da.checkFuns = ''
  expect(await callByName({ name: 'isNotEmpty', param: {} }, { str: '' })).toMatchObject({ result: false })
})

// An empty array is truthy in JavaScript, but must count as an empty field. `numToChinese` fills a
// field even if it holds something, `formCodeNumber` only an empty one.
test.each([
  ['isNotEmpty', 'check', '', false],
  ['isNotEmpty', 'check', [], false],
  ['isNotEmpty', 'check', 'a', true],
  ['isNotEmpty', 'fill', 'a', false],
  ['numToChinese', 'check', 'a', false],
  ['numToChinese', 'fill', 'a', true],
  ['formCodeNumber', 'fill', 'a', false],
  ['formCodeNumber', 'fill', '', true],
  ['guide', 'fill', '', false],
] as const)('%s runs when the form wants to "%s" a field that holds %j: %j', (name, pass, value, expected) => {
  expect(runsOn(name, pass, value)).toBe(expected)
})

test.each([
  ['telphone', '13800000000', '1380000000', '手机格式有误'],
  ['password', '123456', '12345', '密码长度不能小于六位'],
  ['code', '123456', '1234567', '验证码长度不符'],
] as const)('the account pages take the %s %s, and refuse %s', (name, good, bad, message) => {
  expect(check[name](good)).toBe(true)
  // Must stand before the bad value is tried, since that one calls `toast`.
  expect(toast).not.toHaveBeenCalled()
  expect(check[name](bad)).toBe(false)
  expect(toast).toHaveBeenCalledWith(message)
})

test('a query tells whether it found anything, and rejects when it fails', async () => {
  const datar = { tbname: 'Table', M_action: 'ChaXun' as const }
  vi.mocked(call).mockResolvedValueOnce({ code: 200, data: { affectedDocs: 1, data: [{}] } })
  expect(await check.callFun(datar)).toEqual({ result: true, msg: '存在', data: { affectedDocs: 1, data: [{}] } })
  expect(call).toHaveBeenCalledWith('ZSGC', datar)
  vi.mocked(call).mockResolvedValueOnce({ code: 200, data: { affectedDocs: 0, data: [] } })
  // Finding nothing is a normal answer with an empty list; only a failed call, as below, rejects.
  expect(await check.callFun(datar)).toEqual({ result: false, msg: '不存在', data: [] })
  vi.mocked(call).mockRejectedValueOnce(new Error('down'))
  await expect(check.callFun(datar)).rejects.toThrow('down')
})

test('new ids differ', () => {
  const ids = new Set(Array.from({ length: 1000 }, () => check.genID(10)))
  // A set keeps equal ids once, so a single duplicate would make it smaller than 1000.
  expect(ids.size).toBe(1000)
  expect([...ids].every((id) => /^[0-9a-z]+$/.test(id))).toBe(true)
})

test('objArrToExcel makes no spreadsheet, and tells the user so', async () => {
  await check.objArrToExcel('x', [])
  expect(modal).toHaveBeenCalledWith({ content: '仅H5可用', showCancel: false })
})
