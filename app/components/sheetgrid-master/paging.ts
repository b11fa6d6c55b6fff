/** Loads the sheet's records page by page as the user scrolls, in his order, or those that he searches for. */
import { markRaw } from 'vue'
import { firstFreeRow, setRows, stored } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { isChanged } from './sheet.ts'
import type { Listed, Sheet } from './sheet.ts'
import { allIds, fetchMissing, fetchRows, hasRowsBelow, idsBy, idsWith, isFullyLoaded, loadedById } from './unloaded.ts'

const AHEAD = 6 // screens of rows that are loaded before the user scrolls there

/** Rows that a search has brought, though the page on which they stand is not loaded yet. */
const foundBySearch = new WeakSet<Cells>()

/** Loads the first page anew, and then as many as are needed ahead. */
export async function load(sheet: Sheet) {
  sheet.order = sheet.found = undefined
  await loadPage(sheet)
  loadmore(sheet, 'bottom')
}

async function loadPage(sheet: Sheet, count?: number) {
  const loading: Promise<unknown> = setRows('nn', sheet, '', sheet.grid, count)
  sheet.failed = await loading.then(
    () => false,
    () => true,
  )
}

const loadedRows = ({ grid }: Sheet) =>
  grid!.options.data.filter((row) => stored.has(row) && !foundBySearch.has(row)).length

/** Loads the next rows: the user scrolls to the end, taps the button there, or tries again after a failure. */
export async function clickLoadMore(sheet: Sheet) {
  const { fa, grid, found } = sheet
  if (sheet.failed && found?.asked) return search(sheet, found.asked)
  const listed = found ?? sheet.order
  if (!sheet.loadMore || sheet.excelin || (listed ?? sheet).isLoad === 'noMore' || !grid || !fa.optionid) return
  sheet.arriving = markRaw(listed ? loadListed(sheet, listed) : loadPages(sheet))
  await sheet.arriving
  loadmore(sheet, 'bottom')
}

async function loadPages(sheet: Sheet) {
  const { fa } = sheet
  const before = loadedRows(sheet)
  // records that were added or deleted since have shifted the pages
  fa.page = Math.floor(before / fa.pageSize)
  do {
    fa.page++
    await loadPage(sheet, 0)
  } while (sheet.isLoad === 'more' && !sheet.failed && loadedRows(sheet) === before)
  if (sheet.isLoad === 'noMore' && fa.page > 1) await findMissing(sheet)
}

/** When colleagues delete records, others move up into pages that are loaded already. The sheet loads them last. */
async function findMissing(sheet: Sheet) {
  const ids = await allIds(sheet).catch(() => [])
  const known = loadedById(sheet)
  if (ids.some((id) => !known.has(id))) sheet.order = { ids: markRaw(ids), isLoad: 'more' }
}

/** Loads rows until `enough` are there from `y` on. Resolves false when they don't come: the user has been told. */
export async function loadBelow(sheet: Sheet, y: number, enough = Infinity): Promise<boolean> {
  const { grid } = sheet
  const missing = () => enough - grid!.rows(y, grid!.end).length
  const isThere = () => !hasRowsBelow(sheet) || (loadedRows(sheet) > 0 && missing() <= 0)
  for (let known; !isThere() && known !== sheet.arriving;) await (known = sheet.arriving)
  if (isThere()) return true
  // not even the first rows are there, over which the user would paste
  if (sheet.failed && !loadedRows(sheet)) {
    toast('加载失败！')
    return false
  }
  const loading = loadRest(sheet, missing())
  // a second paste waits for these rows, and does not load them again
  sheet.arriving = markRaw(loading)
  return loading
}

async function loadRest(sheet: Sheet, missing: number): Promise<boolean> {
  const { grid } = sheet
  const listed = sheet.found ? foundIds : missing === Infinity ? allIds : idsBelow
  sheet.loadMore = false
  try {
    const rows = await fetchMissing(sheet, listed, missing)
    if (!rows) return false
    if (sheet.found) for (const row of rows) foundBySearch.add(row)
    grid!.put(firstFreeRow(grid!.options.data), rows, true)
    if (missing === Infinity) (sheet.found ?? sheet.order ?? sheet).isLoad = 'noMore'
    return true
  } finally {
    sheet.loadMore = true
  }
}

/** The ids of the records that follow the loaded ones, without those that colleagues have added since. */
async function idsBelow(sheet: Sheet): Promise<string[]> {
  const ids = await allIds(sheet)
  const listed = sheet.order && new Set(sheet.order.ids)
  if (listed) return ids.filter((id) => listed.has(id))
  const rows = loadedById(sheet)
  return ids.slice(ids.findLastIndex((id) => rows.has(id) && !foundBySearch.has(rows.get(id)!)) + 1)
}

const foundIds = async (sheet: Sheet) =>
  sheet.found!.asked === undefined ? sheet.found!.ids : idsWith(sheet, sheet.found!.asked.trim())

async function loadListed(sheet: Sheet, listed: Listed) {
  const { fa, grid } = sheet
  sheet.loadMore = false
  try {
    const known = loadedById(sheet)
    const missing = listed.ids.filter((id) => !known.has(id))
    const wanted = missing.slice(0, fa.pageSize)
    const rows = wanted.length ? await fetchRows(sheet, wanted) : []
    // records that don't come have been deleted
    const come = new Set(rows.map((row) => stored.get(row)!.record._id))
    if (come.size < wanted.length) listed.ids = markRaw(listed.ids.filter((id) => come.has(id) || !wanted.includes(id)))
    listed.isLoad = missing.length > wanted.length ? 'more' : 'noMore'
    if (listed === sheet.found) for (const row of rows) foundBySearch.add(row)
    grid!.put(firstFreeRow(grid!.options.data), rows, true)
    sheet.failed = false
  } catch {
    toast('加载失败！')
    sheet.failed = true
  } finally {
    sheet.loadMore = true
  }
}

/** Loads more near the bottom, but not after a failure, nor while the user types: his row would be pushed down. */
export function loadmore(sheet: Sheet, direction: string) {
  if (direction !== 'bottom' || sheet.failed || sheet.mode !== 'selects') return
  if (sheet.grid!.frame.screensBelow() < AHEAD) void clickLoadMore(sheet)
}

/** Sorts the whole table by a column: its first rows come at once, the others as the user scrolls. */
export async function sortBy(sheet: Sheet, x: number, descending: boolean) {
  const { grid, fa } = sheet
  if (isFullyLoaded(sheet) || sheet.excelin) return grid!.sort(x, descending)
  const ids = await waitFor(idsBy(sheet, x, descending), '正在排序').catch(() => undefined)
  await sheet.arriving
  const rows = ids && (await loadFirst(sheet, ids.slice(0, fa.pageSize)))
  if (!rows) return
  sheet.order = { ids: markRaw(ids), isLoad: 'more' }
  // rows with unsaved changes stay, below the first page
  const unsaved = grid!.options.data.filter((row) => isChanged(row) && !rows.includes(row))
  sheet.history.undone.length = 0
  grid!.show([...rows, ...unsaved])
  grid!.frame.toTop()
  // the search has lost all rows but the first ones, and loads them again
  if (sheet.found) sheet.found.isLoad = 'more'
  loadmore(sheet, 'bottom')
}

/** Resolves undefined when they don't come. Meanwhile nothing else is loaded. */
async function loadFirst(sheet: Sheet, ids: string[]): Promise<Cells[] | undefined> {
  const known = loadedById(sheet)
  const unknown = ids.filter((id) => !known.has(id))
  sheet.loadMore = false
  try {
    const rows = unknown.length ? await fetchRows(sheet, unknown) : []
    for (const row of rows) known.set(stored.get(row)!.record._id, row)
    return ids.flatMap((id) => (known.has(id) ? [known.get(id)!] : []))
  } catch {
    toast('加载失败！')
    return undefined
  } finally {
    sheet.loadMore = true
  }
}

/** Shows at once what it finds among the loaded rows, and then what the server finds. */
export async function search(sheet: Sheet, text: string) {
  const wanted = text.trim()
  sheet.found =
    wanted && !isFullyLoaded(sheet) && !sheet.excelin ? { ids: markRaw([]), isLoad: 'loading', asked: text } : undefined
  const { found } = sheet
  sheet.grid!.search(text)
  if (!found) return loadmore(sheet, 'bottom')
  const ids = await idsWith(sheet, wanted).catch(() => undefined)
  // the user searches for something else by now
  if (sheet.found !== found) return
  // without an answer the user can try again: the server may have more than what is loaded
  sheet.failed = !ids
  if (!ids) return sheet.grid!.draw()
  found.asked = undefined
  found.ids = markRaw(ids)
  found.isLoad = ids.length ? 'more' : 'noMore'
  await clickLoadMore(sheet)
  sheet.grid!.draw()
}
