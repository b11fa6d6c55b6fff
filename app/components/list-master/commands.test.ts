/*
 * Checks what a user is told when an exported or printed list lacks some of its records. A case
 * opens a list over a pretended server, has it counted, runs one command through `navClick` and
 * compares the collected toasts with the expected ones. `stored` is the number of rows that the
 * server returns and `counted` the number that it counts, so the two can disagree as they do when
 * a count has grown old. All cases share `messages`, which must therefore be emptied before each
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Datar, ZuvEvt } from '#model/request.ts'
import { serverWith, testList } from './testing.ts'

/**
 * `vi.mock` is moved above the imports, so whatever its factories use has to be hoisted as well.
 */
const messages = vi.hoisted(() => [] as string[])
const answer = vi.hoisted(() => vi.fn())
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: (text: string) => void messages.push(text),
  waitFor: (work: unknown) => work,
}))
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  zuvData: async ({ datar }: ZuvEvt) => answer(datar),
  rowsOf: async ({ matchObj }: Datar) => (matchObj as any)._id.$in.map((_id: string) => ({ _id })),
}))
const { navClick } = await import('./commands.ts')
const { getCount, getStorage, loadmore } = await import('./loads.ts')

beforeEach(() => void (messages.length = 0))

const rows = (count: number) => Array.from({ length: count }, (_, n) => ({ _id: `r${n}` }))

/** Opens a list whose server counts `counted` records. If this is undefined, the count gets no answer. */
async function openList(stored: number, counted?: number) {
  const list = testList({ tbname: 'T_x', tb_options: { tbname: '', columns: [], listMode: [] } })
  answer.mockImplementation((datar: Datar) => {
    if (datar.M_action === 'TianJia') return { id: 'job' }
    if (datar.M_action !== 'ChaXunCount') return serverWith(rows(stored))(datar)
    // `zuvData` above is async, so this throw reaches the list as a rejected request.
    if (counted === undefined) throw new Error('no answer')
    return serverWith(rows(counted))(datar)
  })
  await getStorage(list, 'x', 'id')
  await getCount(list)
  return list
}

// With 510 rows stored and 480 counted, the total is left out, because 480 is not above the 500
// exported rows. With 30 stored, nothing is said even though the count claims 40: the fetch for
// the file has brought fewer than 501 rows, which proves that none is missing.
test.each([
  ['the list knows its length', 800, 800, ['只导出了前500条，共800+条']],
  ['colleagues have added records since the list was counted', 510, 480, ['只导出了前500条']],
  ['colleagues have deleted records since the list was counted', 30, 40, []],
  ['the count has got no answer', 800, undefined, ['只导出了前500条']],
])('a user who exports a list reads whether records are missing in the file: %s', async (_, stored, counted, said) => {
  const list = await openList(stored, counted)
  await navClick(list, [-1, 'excelout', list.fa, ''])
  // The rows of the file are the third entry of the event. The first of them is skipped, so 800
  // stored records must leave 500 here.
  const [, , [, ...written]] = vi.mocked(list.$emit).mock.lastCall![1]
  expect([written.length, messages]).toEqual([Math.min(stored, 500), said])
})

test.each([
  ['the list knows its length', 25, 25, ['只打印了已显示的20条，共25条']],
  ['the count has got no answer', 25, undefined, ['只打印了已显示的20条']],
  ['the list shows all records', 20, 20, []],
])('a user who prints a list reads whether records are missing on paper: %s', async (_, stored, counted, said) => {
  const list = await openList(stored, counted)
  await loadmore(list)
  await navClick(list, [-1, 'TBprint', list.fa, ''])
  expect(messages).toEqual(said)
})
