/*
 * Runs deletions through the real list code, with the dialogs and the server replaced by fakes.
 * Most tests start at `navClick`, as the command does, and one calls `onDelete` directly. The
 * fakes read `answer` when they are called and write to `messages`, `deleted` and `question`,
 * which the tests then compare. These are hoisted because `vi.mock` runs before the other code of
 * the module.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc, ZuvEvt } from '#model/request.ts'
import { testList } from './testing.ts'

const messages = vi.hoisted(() => [] as string[])
const answer = vi.hoisted(() => ({ confirms: true, affectedDocs: 1, left: [] as Doc[] }))
const question = vi.hoisted(() => vi.fn())
/**
 * Hands the work back unchanged, so the caller waits for the work itself unless a test overrides
 * one call.
 */
const waitBriefly = vi.hoisted(() => vi.fn((work: unknown) => work))
const getUses = vi.hoisted(() => vi.fn(async (): Promise<unknown> => ({ uses: [] })))
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: getUses }))
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: (text: string) => void messages.push(text),
  waitBriefly,
  waitFor: (work: (say: () => void) => unknown) => work(() => {}),
  modal: async (asked: Doc) => (question(asked), answer.confirms),
}))
const deleted = vi.hoisted(() => [] as string[])
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  request: async () => true,
  rowsOf: async () => answer.left,
  zuvData: async ({ datar }: ZuvEvt) => {
    if (datar.M_action !== 'ShanChu') return undefined
    // Notes the attempt even if `affectedDocs` is 0, so `deleted` tells what was asked of the
    // server, not what it did.
    deleted.push(datar.matchObj!._id as string)
    return answer.affectedDocs ? { affectedDocs: answer.affectedDocs } : undefined
  },
}))
const { navClick } = await import('./commands.ts')
const { onDelete } = await import('./removal.ts')

const [TICKING, NOT_TICKING] = ['checkbox', 'search']

const openList = (ticked: string[], more: Doc = {}) => {
  const list = testList({ tbname: 'T_x' })
  // `more` goes into all three rows, ticked or not.
  list.tbData = ['a', 'b', 'c'].map((_id) => ({ _id, ...(ticked.includes(_id) && { check: '1' }), ...more }))
  list.fa.config.rightIcon = TICKING
  return list
}
const warning = () => question.mock.lastCall![0].loses
const stopsWaiting = () => waitBriefly.mockResolvedValueOnce(undefined)
const remove = (list: ReturnType<typeof openList>, command = 'selectDelete') =>
  navClick(list, [-1, command, list.fa, ''])

// The arrays are emptied in place because the fakes hold on to the same ones. `question` keeps its
// calls from test to test.
beforeEach(() => {
  messages.length = deleted.length = 0
  Object.assign(answer, { confirms: true, affectedDocs: 1, left: [] })
})

test('the ticked rows are deleted from the bottom up, and each message gives the row’s number in the list', async () => {
  const list = openList(['a', 'c'])
  await remove(list)
  expect(deleted).toEqual(['c', 'a'])
  expect(list.tbData.map((row) => row._id)).toEqual(['b'])
  // c goes first, from place 2, hence number 3. From the top down, a would go first and c would
  // then be reported as number 2.
  expect(messages).toEqual(['第3项删除成功!', '第1项删除成功!'])
})

test('a row can be deleted while the list loads anew', async () => {
  const list = openList([])
  list.isLoad = 'loading'
  await onDelete(list, list.tbData[1]!)
  expect(deleted).toEqual(['b'])
})

test('the command to delete the ticked rows deletes nothing if no row is ticked', async () => {
  const list = openList([])
  list.fa.config.rightIcon = NOT_TICKING
  await remove(list)
  expect([deleted, messages]).toEqual([[], ['没有选中数据']])
})

test.each([
  ['the user does not confirm', {}, () => (answer.confirms = false), []],
  ['he has no right to delete', {}, (list: any) => (list.fa.permission.del = false), ['权限不足']],
  ['another record uses the row', { used: 1 }, () => {}, ['不能删除已经被使用的记录，']],
])('nothing is deleted if %s', async (_, more, set, toasts) => {
  const list = openList(['b'], more)
  set(list)
  await remove(list)
  expect([deleted, messages, list.tbData.length]).toEqual([[], toasts, 3])
})

// b is in use: the question counts 2 rows to delete and 1 to keep, and no request is sent for b.
test('when the user deletes several rows, those in use are kept, and the question says so', async () => {
  const list = openList(['a', 'b', 'c'])
  list.tbData[1]!.used = 1
  await remove(list)
  expect(warning()).toBe('共 2 条\n另有 1 条已经被使用，将保留')
  expect(deleted).toEqual(['c', 'a'])
})

test('before a deletion the user reads which records use the row; if it must stay, he reads why', async () => {
  getUses.mockResolvedValueOnce({ uses: [{ title: '职位', count: 2 }] })
  await remove(openList(['b']))
  expect(warning()).toContain('2个职位在用')
  getUses.mockRejectedValueOnce(new Error('3名员工任此职位'))
  // Without this, the question from the first half of the test would still be counted.
  question.mockClear()
  await remove(openList(['b']))
  expect([question.mock.calls, messages.at(-1)]).toEqual([[], '3名员工任此职位'])
})

test('a user who stops waiting for the server deletes nothing, and can then delete another row', async () => {
  // This promise never settles, so the removal can end only because `waitBriefly` gives up. The
  // second removal shows that the abandoned one blocks nothing.
  getUses.mockReturnValueOnce(new Promise(() => {}))
  stopsWaiting()
  await remove(openList(['b']))
  await remove(openList(['c']))
  expect(deleted).toEqual(['c'])
})

// `left` is what a lookup finds after the server reports no deletion. If it finds nothing, the row
// is gone and leaves the list; if it still finds b, all 3 rows stay.
test.each([
  [[], '第2项删除成功!', 2],
  [[{ _id: 'b' }], '删除失败!', 3],
])(
  'when the server deletes nothing, the user reads that the deletion failed, unless a colleague has already deleted the record: %j',
  async (left, told, rows) => {
    Object.assign(answer, { affectedDocs: 0, left })
    const list = openList(['b'])
    await remove(list)
    expect([messages.at(-1), list.tbData.length]).toEqual([told, rows])
  },
)
