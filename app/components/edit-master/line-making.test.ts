/*
 * Checks how lines from the server are merged into a record that the user is still editing. The
 * tests build a bare editor, let the mock `pay` answer with lines, and change `myCol` as a user
 * would. `remakeLines` only schedules the update, so its result shows after `pending.finish()`,
 * while `updateLines` can be awaited directly. The outcome is compared as text, with person, days
 * and amount for each line.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { col } from '#app/words/columns.ts'
import { sum } from '#model/amount.ts'
import { RECORD_KEY, type Doc } from '#model/request.ts'
import { modal } from '#app/kit/dialogs.ts'
import { Life } from '#app/kit/life.ts'
import { finishAndCheck } from './checks.ts'
import { lacksLines, updateLines, nothingMade, remakeLines } from './line-making.ts'
import { Pending } from '#app/kit/pending.ts'
import { lineOperations } from '../type-master/line-operations.ts'

const table = (...ids: string[]) => ({
  headArr: [ids, ids, []],
  tb_options: { columns: ids.map((id) => col(id, id, 'number')) },
})

vi.mock('#app/common/record/describe.ts', () => ({ describeRecords: () => [] }))
vi.mock('#app/kit/dialogs.ts', () => ({ modal: vi.fn(), toast: vi.fn(), waitFor: (work: unknown) => work }))

const pay = vi.fn<(record: Doc) => Promise<{ lines?: Doc[]; warning?: string }>>()
const linesFor = (names: string, days = 20) => ({
  lines: [...names].map((_id): Doc => ({ productId: { _id }, days, amount: days * 100 })),
})

function payRun(): any {
  const editor: any = {
    fa: { page: 1, detail: { Col: {}, ...table('days', 'boon', 'amount') }, ...table('amount') },
    myCol: { month: 'May', names: 'May', detail: [] },
    pending: new Pending(new Life()),
    $life: new Life(),
    refusals: 0,
    focusedField: () => '',
    makeLines: {
      month: ({ month }: Doc) => month,
      fields: ({ month }: Doc) => ({ names: month }),
      lines: pay,
      derived: ({ days, boon }: Doc) => ({ amount: sum(days * 100, boon) }),
    },
  }
  // Comes last, since it reads `makeLines` and `myCol`. It notes `names` as 'May', so that a later
  // 'my own' counts as typed by the user.
  editor.made = nothingMade(editor)
  return editor
}

const shown = ({ myCol }: any) =>
  myCol.detail.map(({ productId, days, amount }: Doc) => `${productId._id} ${days} ${amount}`).join(', ')

async function touched(editor: any) {
  remakeLines(editor)
  await editor.pending.finish()
}

beforeEach(() => {
  pay.mockReset().mockImplementation(async ({ month }) => linesFor(month === 'May' ? 'AB' : 'AC'))
})

test('the lines keep the user’s changes until he chooses another month', async () => {
  const run = payRun()
  // This line has no key from the form, so it counts as the user's own, and the server's line for
  // B is left out: 2000 + 1 = 2001.
  run.myCol.detail.push({ productId: { _id: 'B' }, days: 3, amount: 1 })
  await touched(run)
  expect([shown(run), run.myCol.amount]).toEqual(['A 20 2000, B 3 1', 2001])

  Object.assign(run.myCol.detail[0], { days: 15, boon: 50 })
  run.myCol.detail.splice(1)
  run.myCol.names = 'my own'
  // A's 15 days differ from the 20 made before, so 22 doesn't replace them, and the amount is
  // derived anew: 15 * 100 + 50 = 1550. B was removed and stays away; D is new.
  pay.mockResolvedValueOnce({ lines: [...linesFor('AB', 22).lines, ...linesFor('D', 9).lines] })
  await touched(run)
  expect([shown(run), run.myCol.names]).toEqual(['A 15 1550, D 9 900', 'my own'])

  run.myCol.month = 'June'
  // No `finish()` yet, to see the state before the server answers: the made lines are gone, and
  // even the typed `names` gives way to the new month.
  remakeLines(run)
  expect([shown(run), run.myCol.names, run.myCol.amount]).toEqual(['', 'June', 0])
  await run.pending.finish()
  expect(shown(run)).toBe('A 20 2000, C 20 2000')
})

test('a draft from before an update of the app still has the user’s changes in its lines', async () => {
  const run = payRun()
  const A = { key: 'a', values: { days: 20, amount: 2000 } }
  // Key 'a' ties the line below to person A, and its 15 days against the 20 in `values` show that
  // the user typed them.
  run.made = { subject: 'May', fields: { names: 'May' }, lines: { A }, isComplete: false, turn: 1 }
  run.myCol.detail.push({ [RECORD_KEY]: 'a', productId: { _id: 'A' }, days: 15, amount: 1500 })
  await touched(run)
  expect(shown(run)).toBe('A 15 1500, B 20 2000')
})

test('the server’s answer changes no lines if the user has typed something else meanwhile, or has saved', async () => {
  const run = payRun()
  const answers: ((answer: { lines: Doc[] }) => void)[] = []
  pay.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const asked = [updateLines(run), updateLines(run)]
  // The second request is answered first. Its turn, 2, is the latest, so the answer to turn 1 is
  // ignored when it arrives.
  answers[1]!(linesFor('B'))
  answers[0]!(linesFor('A'))
  await Promise.all(asked)
  expect(shown(run)).toBe('B 20 2000')

  const late = updateLines(run)
  run.myCol._id = 'stored'
  answers[2]!(linesFor('C'))
  await late
  expect(shown(run)).toBe('B 20 2000')
})

test('a record whose lines could not be loaded cannot be saved; a record for which there are no lines can', async () => {
  const run = payRun()
  // A rejection leaves `isComplete` false; an answer without `lines` sets it to true.
  pay.mockRejectedValueOnce(false)
  await touched(run)
  expect(lacksLines(run)).toBe(true)
  pay.mockResolvedValueOnce({})
  await updateLines(run)
  expect([lacksLines(run), shown(run)]).toEqual([false, ''])
})

test.each([
  ['stops the save until the user has read it', { phase: 'saving' }, 1, 1],
  ['does not stop a save for which the user no longer waits', { phase: 'left' }, 1, 0],
  ['is not shown when the user has left the form', { phase: 'typing', $life: { ended: true } }, 0, 0],
])('a warning about the lines %s', async (_, more, told, refused) => {
  const run = Object.assign(payRun(), more)
  pay.mockResolvedValue({ ...linesFor('AB'), warning: 'A has left' })
  vi.mocked(modal).mockClear()
  await updateLines(run)
  // The same warning comes again but equals `made.said`, so it is neither shown nor counted twice.
  await updateLines(run)
  expect([vi.mocked(modal).mock.calls.length, run.refusals]).toEqual([told, refused])
})

test('if the lines have changed since the form made them, the save stops once, and the user sees the new ones', async () => {
  const forSave = { phase: 'saving', checksToRepeat: new Set(), emptiedByChecks: new Set(), unreadErrors: [] }
  const run = Object.assign(payRun(), forSave, { form: () => undefined })
  await touched(run)
  expect(await finishAndCheck(run)).toBe(true)
  pay.mockRejectedValueOnce(false)
  expect(await finishAndCheck(run)).toBe(false)
  // Each round brings other days than the made lines hold (first 20, then 22), so one save is
  // refused, and the next finds equal lines and passes.
  for (const days of [22, 23]) {
    pay.mockResolvedValue(linesFor('A', days))
    expect([await finishAndCheck(run), shown(run)]).toEqual([false, `A ${days} ${days}00`])
    expect(await finishAndCheck(run)).toBe(true)
    // the user types something, and saves at once
    remakeLines(run)
  }
})

test('if the form itself removes a line while the user is asked whether to delete it, all other lines stay', async () => {
  const run = payRun()
  await touched(run)
  vi.mocked(modal).mockImplementationOnce(async () => {
    // a colleague has deleted the punches of A
    pay.mockResolvedValue(linesFor('B'))
    // Drops A while the question is open, so B moves from index 1 to index 0, where A was when the
    // user was asked. Deleting by the old index would now remove B.
    await touched(run)
    return true
  })
  await lineOperations.removeItem!({ ...run, reportNow: () => {} }, 0, 0)
  expect(shown(run)).toBe('B 20 2000')
})
