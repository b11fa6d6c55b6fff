/*
 * Plays a user who sorts or scrolls while records are still on their way. A fake server answers
 * after a pause, and a small fake grid keeps its rows in an array, so the tests can overlap two
 * actions and then look at the rows or the loading state.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import { rowOf } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { call } from '#app/kit/cloud.ts'
import { pause } from '#app/kit/life.ts'
import { clickLoadMore, loadmore, search, sortBy } from './paging.ts'
import { emptySheet } from './sheet.ts'

/**
 * The stored order differs from the order by price, so pages loaded in the wrong order show up in
 * the result.
 */
const records = [1, 2, 9, 3, 8, 7, 6, 5, 4].map((price) => ({ _id: `${price}`, price }))

vi.mock('#app/common/request/request.ts', () => ({ request: async () => true, rowsOf: async () => [...records] }))
vi.mock('#app/kit/cloud.ts', () => ({ call: vi.fn(), TOKEN_KEY: '' }))
const sign = vi.hoisted(() => ({ isShown: false }))
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: vi.fn(),
  // The sign stays on until the work settles, even if it fails; `replaceAll` below relies on this.
  waitFor: (work: Promise<unknown>) => {
    sign.isShown = true
    return work.finally(() => (sign.isShown = false))
  },
}))

beforeEach(() => {
  // Requests by id get the records in stored order, whatever the order of the ids. Others get a
  // page counted from 1: page 2 of size 2 holds the prices 9 and 3.
  vi.mocked(call).mockImplementation(async (_, { matchObj, page, pageSize }: any) => {
    await pause()
    const ids: string[] | undefined = matchObj._id?.$in
    const found = ids ? records.filter(({ _id }) => ids.includes(_id)) : records
    return { data: { data: ids ? found : found.slice((page - 1) * pageSize, page * pageSize) } }
  })
})

/**
 * Two of nine records are loaded. Each row counts as a screen, so loading ahead goes on from 2 to
 * 4 to 6 rows and then stops.
 */
function sheetWithFirstPage() {
  const columns = ['price', '_id'].map((id) => ({ id, title: id, type: 'text' }))
  const data: Cells[] = records.slice(0, 2).map((record) => rowOf(record, columns))
  const fa = { ...pageData({ tbname: 'T_test', tb_options: { columns } } as any), optionid: 'ours', pageSize: 2 }
  const grid = {
    options: { columns, data },
    put: (at: number, rows: Cells[]) => data.splice(at, 0, ...rows),
    replaceAll(rows: Cells[]) {
      // while the rows change places, the waiting sign keeps the user from tapping a wrong one
      expect(sign.isShown).toBe(true)
      data.splice(0, Infinity, ...rows)
    },
    search() {},
    draw() {},
    frame: { toTop() {}, screensBelow: () => data.length },
  }
  return { ...emptySheet(), fa, grid, matchObj: { gid: 'ours' }, isLoad: 'more' } as any
}

test('a user sorts a sheet while its records still load: the sheet shows them in the new order, and skips none', async () => {
  const sheet = sheetWithFirstPage()
  // Not awaited, so that sorting begins while the second page is loading.
  void clickLoadMore(sheet)
  await sortBy(sheet, 0, false)
  const prices = () => sheet.grid.options.data.map(([price]: Cells) => price)
  await expect.poll(prices).toEqual([1, 2, 3, 4, 5, 6])
})

test('a user who scrolls during a search still reads that records are loading', async () => {
  const sheet = sheetWithFirstPage()
  const searching = search(sheet, '8')
  // While the searched text is set, `clickLoadMore` returns early and leaves the state alone.
  loadmore(sheet, 'bottom')
  await sheet.pageLoading
  expect(sheet.searchResult.isLoad).toBe('loading')
  await searching
})
