/*
 * Checks how a list loads, counts and searches while its records change, answers come late or
 * requests fail. A test opens a list over an array that plays the server, changes that array or
 * the answers, then goes on as a user would and compares the rows. Requests end in `sent`, which
 * can hold back, reject or record them. The last part covers what has to survive a search
 * (quantities, ticks and marked strangers), repeated attempts after a failure, and the count with
 * its sums.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc, ZuvEvt } from '#model/request.ts'
import { pageData } from '#app/common/page/page.ts'
import friends from '#app/pages/tabbar/tabbar-2/data.ts'
import lines from '#app/pages/tabbar/tabbar-5/group/production/outProduct/detail/data.ts'
import goods from '#app/pages/tabbar/tabbar-5/group/production/product/data.ts'
import { rowsWithQuantity, strangersToFollow, tickedRows } from './list.ts'
import type { List } from './list.ts'
import { serverWith, testList } from './testing.ts'

const sent = vi.hoisted(() => vi.fn())
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  zuvData: (envelope: ZuvEvt) => sent(envelope.datar),
  // The action stands before the spread, so a request that names its own keeps it. An answer
  // without rows becomes an empty array.
  rowsOf: async (datar: object) => (await sent({ M_action: 'ChaXun', ...datar })) || [],
}))
const { fillUp, getCount, getStorage, loadmore, pullDownRefresh, search, showPage } = await import('./loads.ts')
const { adaptBar } = await import('./modes.ts')
const { toggleFollow } = await import('./navigation.ts')
const { nextOf } = await import('./next.ts')
const { takeOut } = await import('./removal.ts')
const { selected1, toShow, touchTicked } = await import('./touch.ts')

const rows = (count: number): Doc[] => Array.from({ length: count }, (_, n) => ({ _id: `r${n}` }))
/**
 * Scrolls to the end of the list, one page at a time.
 */
const readOn = async (list: List) => {
  while (list.isLoad === 'more') await loadmore(list)
}
const ids = (list: { tbData: Doc[] }) => list.tbData.map((row) => row._id)
/**
 * Counts also go through `sent`; they are left out here.
 */
const requestedPages = () =>
  sent.mock.calls.filter(([datar]) => datar.M_action === 'ChaXun').map(([{ page, pageSize }]) => [page, pageSize])

const openList = async (stored: Doc[]) => {
  // The array is read at each request, so a test changes the records on the server by changing
  // `stored` after the list is open.
  sent.mockImplementation(async (datar) => serverWith(stored)(datar))
  const list = testList({ tbname: 'T_x' })
  await getStorage(list, 'x', 'id')
  return list
}
// A reset also removes the implementation and any single answers that the test before has left
// unused.
beforeEach(() => void sent.mockReset())

test('while a user scrolls down, a row above is deleted and a new one added: no row below is missing or shown twice', async () => {
  const stored = rows(38)
  const list = await openList(stored)
  await loadmore(list)
  // The row leaves both the server and the list, as when the user deletes it himself. One row
  // fewer and one more above keep `r19`, the last shown row, in the 20th place, so the next page
  // still fits. The new record lies above the first shown row and is not expected.
  takeOut(list, stored.splice(3, 1)[0]!)
  stored.unshift({ _id: 'new' })
  await readOn(list)
  expect(ids(list)).toEqual(stored.slice(1).map((row) => row._id))
})

// Here the list isn't told what has been deleted, so it may still show such rows; they are
// filtered out before the comparison. In the last case 20 rows are shown, but only 25 - 12 + 1 =
// 14 records are left on the server.
test.each([
  ['fewer rows than a page holds', 3, 35],
  ['more than one page', 14, 45],
  ['so many that no further page is left', 12, 25],
])('colleagues delete %s, and no row that moves up is missing', async (_, gone, count) => {
  const stored = rows(count)
  const list = await openList(stored)
  await loadmore(list)
  const deleted = stored.splice(2, gone)
  stored.unshift({ _id: 'new' })
  await getCount(list)
  await readOn(list)
  const isThere = ({ _id }: Doc) => !deleted.some((row) => row._id === _id)
  expect(list.tbData.filter(isThere).map(({ _id }) => _id)).toEqual(stored.slice(1).map(({ _id }) => _id))
})

test('a record that moves up while its page is loading is shown once', async () => {
  const stored = rows(35)
  const list = await openList(stored)
  sent.mockImplementation(async (datar) => {
    // A request for a single row is the check on the last shown row. Each check removes one more
    // record, so the page and the check see different states of the server. The list must still
    // end up with all 35 records, each of them once.
    if (datar.pageSize === 1) stored.splice(2, 1)
    return serverWith(stored)(datar)
  })
  await readOn(list)
  expect(ids(list)).toEqual(rows(35).map(({ _id }) => _id))
})

// Of 13 records, page 1 holds 10 and page 2 the other 3. If page 1 is emptied, these 3 take its
// place; if page 2 is emptied, the list must go back to page 1.
test.each<[string, number, typeof fillUp, string[]]>([
  ['the next rows move up', 1, fillUp, ['r10', 'r11', 'r12']],
  ['the page before is shown', 2, fillUp, rows(10).map(({ _id }) => _id)],
  ['the page before is shown after a pull-down', 2, pullDownRefresh, rows(10).map(({ _id }) => _id)],
])('when all rows on the screen are deleted, the list does not stay empty: %s', async (_, page, goOn, left) => {
  const stored = rows(13)
  const list = await openList(stored)
  await showPage(list, page)
  // Only in the `fillUp` cases does the user delete the rows in this list. For the pull-down they
  // vanish on the server alone.
  for (const row of stored.splice((page - 1) * 10, 10)) if (goOn === fillUp) takeOut(list, row)
  await goOn(list)
  expect(ids(list)).toEqual(left)
  expect(list.fa.page).toBe(1)
})

test('a row that the user deletes while the list loads anew does not come back', async () => {
  const stored = rows(12)
  const list = await openList(stored)
  const before = stored.slice(0, 10)
  let arrive = (_rows: Doc[]) => {}
  // Holds the answer of the pull-down back until `arrive` is called. It then brings `before`,
  // which still contains the deleted `r0`.
  sent.mockImplementationOnce(() => new Promise((resolve) => (arrive = resolve)))
  const loading = pullDownRefresh(list)
  takeOut(list, stored.shift()!)
  await fillUp(list)
  arrive(before)
  await loading
  // The rows `r1` to `r10`: the deleted row is gone and the next one has filled the gap.
  expect(ids(list)).toEqual(stored.slice(0, 10).map(({ _id }) => _id))
})

test('a pull-down loads the shown rows in one request, and the next page follows them', async () => {
  const list = await openList(rows(60))
  for (let page = 2; page <= 4; page++) await loadmore(list)
  sent.mockClear()
  await pullDownRefresh(list)
  await loadmore(list)
  // Page 40 with one row on each page is the 40th row, the last one shown before page 5 was
  // loaded.
  const lastShownRow = [40, 1]
  expect(requestedPages()).toEqual([[1, 40], [5, 10], lastShownRow])
  expect(list.fa.page).toBe(5)
})

test('of more than 500 rows a pull-down keeps the first 500, and the others can be reached again', async () => {
  const list = await openList(rows(530))
  await readOn(list)
  await pullDownRefresh(list)
  // The pull-down cuts the list, so `readOn` has to continue behind row 500 to reach the other 30.
  expect(list.tbData).toHaveLength(500)
  await readOn(list)
  expect(new Set(ids(list)).size).toBe(530)
})

test('the slow answer to an earlier search is dropped', async () => {
  const list = await openList(rows(30))
  list.searchHidden = false
  const replies: ((found: Doc[]) => void)[] = []
  sent.mockImplementation(({ M_action }) =>
    M_action === 'ChaXun' ? new Promise((resolve) => replies.push(resolve)) : Promise.resolve({ total: 1 }),
  )
  const searches = ['慢', '快'].map(async (text, place) => {
    // Waits until the earlier search has sent its request. This makes `replies[0]` belong to the
    // first search and `replies[1]` to the second.
    await expect.poll(() => replies).toHaveLength(place)
    await search(list, text)
  })
  await expect.poll(() => replies).toHaveLength(2)
  // The newer search is answered first, so the late answer to the older one would overwrite its
  // rows if it were not dropped.
  replies[1]!([{ _id: 'quick' }])
  replies[0]!([{ _id: 'slow' }])
  await Promise.all(searches)
  expect(ids(list)).toEqual(['quick'])
})

test('a user types a search, but the list can only load at his second try: he then sees the results of his search', async () => {
  const list = testList(friends, { opid: 'ListAddId' })
  // All requests fail until the server is set again below, so the user types his search into a
  // list that has never loaded.
  sent.mockRejectedValue(false)
  await getStorage(list, 'ListAdd', 'ListAddId')
  list.searchHidden = false
  await search(list, '张三')
  sent.mockImplementation(async (datar) => serverWith(rows(3))(datar))
  await pullDownRefresh(list)
  // The second attempt must send the request of the search and not repeat the one with which the
  // list was opened.
  expect(JSON.stringify(list.shownRequest?.datar.matchObj)).toContain('张三')
})

test('quantities that the user has entered stay while he searches for other goods', async () => {
  const stored = rows(12)
  const list = await openList(stored)
  Object.assign(list.fa, { sign: '1', cardNumBoxshow: true })
  list.tbData[3]!.selectQuantity = 2
  // a typed quantity that is no number stays, too, and the user is told
  list.tbData[4]!.selectQuantity = '1.200,5'
  list.searchHidden = false
  sent.mockImplementation(async (datar) => serverWith([stored[7]!])(datar))
  await search(list, 'r7')
  list.tbData[0]!.selectQuantity = 5
  // `rowsWithQuantity` also reads the rows that the search hides, so `r3` and `r4` are counted
  // while only `r7` is shown.
  const counted = () =>
    Object.fromEntries(rowsWithQuantity(list).map(({ _id, selectQuantity }) => [_id, selectQuantity]))
  expect(counted()).toEqual({ r3: 2, r4: '1.200,5', r7: 5 })
  sent.mockImplementation(async (datar) => serverWith(stored)(datar))
  await search(list, '')
  // Emptying the search brings `r3` back into view with its quantity, and no row is counted twice.
  expect([list.tbData[3]!.selectQuantity, counted()]).toEqual([2, { r3: 2, r4: '1.200,5', r7: 5 }])
})

test('rows that the user ticks for a form stay ticked while he searches; if he stops ticking and begins again, the old ticks are gone', async () => {
  const list = await openList(rows(3))
  Object.assign(list.fa, { sign: '1' })
  const ticked = () => tickedRows(list).map(({ _id }) => _id)
  selected1(list, list.tbData[0]!)
  list.searchHidden = false
  sent.mockImplementation(async (datar) => serverWith([{ _id: 'r2' }])(datar))
  await search(list, 'r2')
  // the user's rights are loaded again
  adaptBar(list)
  selected1(list, list.tbData[0]!)
  expect(ticked()).toEqual(['r0', 'r2'])
  // This icon in the bar means that the user is no longer ticking. The next touch therefore begins
  // a new selection: it ticks `r2` instead of removing its tick, and the hidden `r0` is forgotten.
  list.fa.config.rightIcon = 'search'
  selected1(list, list.tbData[0]!)
  expect(ticked()).toEqual(['r2'])
})

test('delivered pieces that are not paid yet stay ticked from one search to the next', async () => {
  const stored = rows(3)
  sent.mockImplementation(async (datar) => serverWith(stored)(datar))
  const list = testList(lines, { opid: 'waitId', quote: pageData(goods) })
  await getStorage(list, 'x', 'waitId')
  toShow(list, [0, 'toShow', list.tbData[0]!, ''])
  list.searchHidden = false
  sent.mockImplementation(async (datar) => serverWith([stored[2]!])(datar))
  await search(list, 'r2')
  // The command names the state before the touch: after `uncheck` the row is ticked.
  touchTicked(list, [0, 'uncheck', list.tbData[0]!, ''])
  expect(tickedRows(list).map(({ _id }) => _id)).toEqual(['r0', 'r2'])
})

test('a stranger whom the user marks stays marked in later searches, until the user removes the mark', async () => {
  const stored = rows(12)
  const list = await openList(stored)
  Object.assign(list.fa, { opid: 'ListAddId', follow: [] })
  list.searchHidden = false
  for (const [place, found] of [stored[2]!, stored[7]!].entries()) {
    sent.mockImplementation(async (datar) => serverWith([found])(datar))
    await search(list, found._id)
    toggleFollow(list, list.tbData[0]!)
    // The note counts hidden strangers too: one after the first search, two after the second,
    // although each search shows a single row.
    expect(nextOf(list)?.note).toBe(`${place + 1}位`)
  }
  sent.mockImplementation(async (datar) => serverWith(stored)(datar))
  await search(list, '')
  expect(list.tbData.filter(({ state }) => state === 1).map(({ _id }) => _id)).toEqual(['r2', 'r7'])
  toggleFollow(list, list.tbData[2]!)
  // The repeated search must not restore the mark that has just been removed from `r2`.
  await search(list, '')
  expect(strangersToFollow(list).map(({ _id }) => _id)).toEqual(['r7'])
})

test('a list that failed keeps its rows and can be tried again', async () => {
  const list = await openList(rows(15))
  // Only one request fails, so the same call succeeds the second time and adds the 5 missing rows.
  sent.mockRejectedValueOnce(false)
  await loadmore(list)
  expect([list.failed, list.tbData.length]).toEqual([true, 10])
  await loadmore(list)
  expect([list.failed, list.tbData.length]).toEqual([false, 15])
})

test('after a failed pull-down, trying again loads the shown rows anew', async () => {
  const stored = rows(15)
  const list = await openList(stored)
  stored.unshift({ _id: 'saved' })
  sent.mockRejectedValueOnce(false)
  await pullDownRefresh(list)
  expect([list.failed, ids(list)[0]]).toEqual([true, 'r0'])
  // After a failed pull-down this has to repeat the pull-down. If it went on to page 2 instead,
  // the record saved at the top would never appear.
  await loadmore(list)
  expect([list.failed, ids(list)[0]]).toEqual([false, 'saved'])
  await readOn(list)
  expect(ids(list)).toEqual(stored.map(({ _id }) => _id))
})

test('when a search fails, the old rows disappear; when the user tries again, he sees all results of the search', async () => {
  const list = await openList(rows(15))
  list.searchHidden = false
  const hits = rows(12).map(({ _id }) => ({ _id: `hit ${_id}` }))
  // The count fails together with the rows, and the sums must fall back to 0 rather than keep
  // those of the list before the search.
  sent.mockRejectedValue(false)
  await search(list, 'hit')
  expect([list.failed, ids(list), list.countedSums.count]).toEqual([true, [], 0])
  sent.mockImplementation(async (datar) => serverWith(hits)(datar))
  await pullDownRefresh(list)
  await readOn(list)
  expect(ids(list)).toEqual(hits.map(({ _id }) => _id))
})

// A reply counts at most 500 records. A full first reply leads to a second request, so 640 is made
// of 500 and 140, while 499 needs only one. The count stops after two replies: 2000 records are
// shown as 1000+.
test.each([
  [499, 499, '', 1],
  [500, 500, '+', 2],
  [640, 640, '+', 2],
  [2000, 1000, '+', 2],
])('a list of %i rows shows the count %i%s, after %i requests', async (stored, count, symbol, requests) => {
  const list = await openList([])
  // Opening the list has already sent requests, which must not be counted below.
  sent.mockReset()
  sent.mockImplementation(async (datar) => serverWith(rows(stored))(datar))
  await getCount(list, { datar: { tbname: 'T_x', M_action: 'ChaXun' } })
  expect([list.countedSums.count, list.symbol, sent.mock.calls.length]).toEqual([count, symbol, requests])
})

test('a list adds up the sums from two replies exactly: 0.1 and 0.2 make 0.3', async () => {
  const list = await openList([])
  // The full 500 of the first reply makes the list ask for a second one. Plain addition of 0.1 and
  // 0.2 gives 0.30000000000000004, which `toBe(0.3)` would reject.
  sent.mockImplementation(async ({ page }) => ({ total: page === 1 ? 500 : 9, summation: page === 1 ? 0.1 : 0.2 }))
  await getCount(list, { datar: { tbname: 'T_x', M_action: 'ChaXun' } })
  expect(list.countedSums.summation).toBe(0.3)
})
