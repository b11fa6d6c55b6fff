/*
 * Runs the checks of real forms against a mocked server, where `zuvData` returns the records that
 * already hold a value and `call` hands out numbers. `form` builds an editor from a page's own
 * table, and the tests change its record between runs as a user would. The outcome is read from
 * the editor: `refusals` counts, `unreadErrors` holds messages, and `myCol` has the values that
 * are left. Where a test sets `loaded`, those are the stored values, and several rules depend on
 * whether a value differs from them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { checkCatalogue } from '#model/check/index.ts'
import { chinaTime } from '#model/clock.ts'
import { col, digits } from '#app/words/columns.ts'
import { heads } from '#app/words/heads.ts'
import type { Doc } from '#model/request.ts'
import { tableAt } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { NOT_STORED } from '#model/request.ts'
import { SENT_KEY } from '#app/common/record/setSave.ts'
import { zuvData } from '#app/common/request/request.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Life } from '#app/kit/life.ts'
import { finishAndCheck, repeatChecks, runChecks, unreadableNumber } from './checks.ts'
import { editorState } from './editor.ts'

vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn() }))
// Only `call` is replaced, and the module's other exports stay real.
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({ modal: vi.fn(), toast: vi.fn() }))

/**
 * `later` does nothing here, so a test that needs a delay to end has to bring its own `$life`.
 */
function form(directory: string, myCol: Doc): any {
  const table = tableAt(`pages/tabbar/tabbar-5/group/${directory}`)!
  const fa = { ...table, mainID: 'gid', headArr: heads(table.tb_options!.columns) }
  const page = { $life: { later: () => {} }, $page: { isFront: () => true }, focusedField: () => '' }
  return { ...editorState({} as Life), fa, myCol, ...page }
}
const check = (editor: any) => runChecks(editor, 0, Infinity, 'check')
const fill = (editor: any) => runChecks(editor, 0, Infinity, 'fill')

// `da` and the mocks are shared by all tests in the file. Without the reset, a rejecting `zuvData`
// would carry over into the next test. The default answer, false, means that nobody else has the
// value.
beforeEach(() => {
  da.gid = 'ours'
  da.checkFuns = checkCatalogue as any
  vi.mocked(zuvData).mockReset().mockResolvedValue(false)
  // The number repeats the name or customer id that was sent, so the expected value shows what it
  // was made for: 采购部 gives 采购部1, and customer a gives a1.
  vi.mocked(call)
    .mockReset()
    .mockImplementation(async (_name, asked) => {
      const { structureName, supplier_fid } = (asked as Doc).record
      return { number: `${structureName ?? supplier_fid}1` }
    })
})

test('the form makes a code from a name, and a new one when the name changes, until the code is stored or typed by the user', async () => {
  const editor = form('structure', { structureName: '采购部' })
  await fill(editor)
  expect(editor.myCol.structureNumber).toBe('采购部1')
  const rename = async (structureName: string, more: Doc = {}) => {
    Object.assign(editor.myCol, { structureName, ...more })
    await fill(editor)
    return editor.myCol.structureNumber
  }
  expect(await rename('设计部')).toBe('设计部1')
  // With the name unchanged, a second run must not ask for another number.
  vi.mocked(call).mockClear()
  await fill(editor)
  expect(call).not.toHaveBeenCalled()
  expect(await rename('生产部', { structureNumber: 'X1' })).toBe('X1')
  expect(await rename('财务部', { structureNumber: '' })).toBe('财务部1')
  // From here the code counts as stored, so a new name no longer replaces it.
  editor.loaded = { ...editor.myCol }
  expect(await rename('人事部')).toBe('财务部1')
})

test('a delivery gets the next number of its customer', async () => {
  const editor = form('production/outProduct', { supplier: '甲', supplier_fid: 'a' })
  await fill(editor)
  expect(editor.myCol.orderNums).toBe('a1')
  // The field still holds a1. The form made that number itself and it is not stored, so it gives
  // way to the new customer's.
  Object.assign(editor.myCol, { supplier: '乙', supplier_fid: 'b' })
  await fill(editor)
  expect(editor.myCol.orderNums).toBe('b1')
})

test('if a check has emptied a field, the user is warned before a save clears the stored value; a double tap does not skip the warning', async () => {
  const editor = form('groupBook', { nickname: '小满', telphone: '', email: '' })
  let passTime = () => {}
  // The work is kept until `passTime` runs it, so two saves before that are a double tap.
  const $life = { later: (_: number, work: () => void) => (passTime = work) }
  Object.assign(editor, { $life, form: () => undefined, leadToField: () => true })
  editor.loaded = { telphone: '13000000002', email: 'xm@example.cn' }
  for (const id of ['telphone', 'email']) editor.emptiedByChecks.add(id)
  const save = async () => {
    vi.mocked(toast).mockClear()
    // Gives true when the save may go on, otherwise the message of this very save, since the mock
    // has just been cleared.
    return (await finishAndCheck(editor)) || vi.mocked(toast).mock.lastCall![0]
  }
  const warning = expect.stringContaining('13000000002')
  const doubleTap = [await save(), await save()]
  // The second tap repeats the warning about the phone. Only after the delay does a save move on
  // to the email, and after another delay it goes through.
  expect(doubleTap).toEqual([warning, warning])
  passTime()
  expect(await save()).toContain('xm@example.cn')
  passTime()
  expect(await save()).toBe(true)
})

test('a check that failed without a network is repeated before the record is saved', async () => {
  const editor = form('structure', { structureName: '业务部' })
  vi.mocked(zuvData).mockRejectedValue(false)
  await check(editor)
  expect([editor.refusals, editor.unreadErrors]).toEqual([1, []])
  // the user has not tapped 保存, and needs no message
  expect(toast).not.toHaveBeenCalled()
  // while an earlier save has no answer, "not stored" may be untrue
  editor.myCol[SENT_KEY] = {}
  // The copy shares the record and the lists with `editor`, but not plain numbers: what is added
  // to `refusals` on the copy leaves the count on `editor` at 1.
  await check({ ...editor, phase: 'saving' })
  expect(toast).not.toHaveBeenCalled()
  delete editor.myCol[SENT_KEY]
  await check({ ...editor, phase: 'saving' })
  expect(toast).toHaveBeenCalledWith(NOT_STORED)
  vi.mocked(zuvData).mockResolvedValue([{ _id: 'other' }])
  await repeatChecks(editor)
  expect([editor.refusals, editor.unreadErrors, editor.myCol.structureName]).toEqual([2, ['部组名称 不能重复2'], ''])
  // The first repeat got its answer and emptied the name, so this one finds nothing more to
  // refuse.
  await repeatChecks(editor)
  expect(editor.refusals).toBe(2)
})

test('a worker keeps his number when the user types one that a colleague has', async () => {
  const editor = form('personnel/staff', { _id: 's', name: '罗', jobNum: '0012' })
  editor.loaded = { ...editor.myCol }
  vi.mocked(zuvData).mockResolvedValue([{ _id: 'other', jobNum: '12' }])
  // 0012 and 12 count as the same number. In older records two workers may have it, and both keep it.
  await check(editor)
  expect([editor.unreadErrors, editor.myCol.jobNum]).toEqual([[], '0012'])
  // The mocked answer stays the same, so what matters is that 0013 differs from the stored number.
  // The field goes back to 0012 and is not left empty.
  editor.myCol.jobNum = '0013'
  await check(editor)
  await fill(editor)
  expect([editor.unreadErrors, editor.myCol.jobNum]).toEqual([['工号 不能重复'], '0012'])
})

test('the form refuses a leave that ends before it starts, even if the user has not named the worker yet', async () => {
  const editor = form('personnel/holiday', { supplier: '', startDate: 2, endDate: 1 })
  await fill(editor)
  expect([editor.refusals, editor.unreadErrors]).toEqual([1, ['天数 转换失败,开始或结束时间为空或0']])
})

test('leave that ends before it starts cannot be saved until the user corrects it', async () => {
  const [morning, evening] = [chinaTime(2026, 3, 9, 8), chinaTime(2026, 3, 9, 17, 30)]
  const editor = form('personnel/holiday', {
    supplier: '韩梅',
    serialNumber: 'QJ1',
    startDate: evening,
    endDate: morning,
  })
  await fill(editor)
  // A wrong order of dates is refused at each run, once by `fill` and once here, which makes 2.
  // After the correction the count stays there, and 8:00 to 17:30 gives 9 hours 30 minutes.
  await repeatChecks(editor)
  expect(editor.refusals).toBe(2)
  Object.assign(editor.myCol, { startDate: morning, endDate: evening })
  await repeatChecks(editor)
  await repeatChecks(editor)
  expect([editor.refusals, editor.myCol.days]).toEqual([2, '9小时30分钟'])
})

const numbered = [
  col('name', '名称', 'text'),
  col('price', '单价', 'number', { defaultVal: 1.5 }),
  col('late', '迟到分钟', 'text', digits),
  col('cost', '成本', 'number', { readOnly: true }),
]

// A text column is checked only if it takes digits, as `late` does. An empty price passes, and so
// does 10% in `cost`, which is read-only and so not the user's to correct.
test.each([
  [{ price: '1.5万' }, 'price'],
  [{ price: '3.5', late: '10' }, undefined],
  [{ late: '十' }, 'late'],
  [{ price: '', name: '三块' }, undefined],
  [{ cost: '10%' }, undefined],
])('of the record %j the user has to correct the field %j', (record, id) => {
  expect(unreadableNumber(record, numbered)?.id).toBe(id)
})
