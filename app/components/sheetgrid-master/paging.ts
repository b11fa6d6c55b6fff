/** Loads the records of a spreadsheet page when the user scrolls, sorts or searches. */
import { markRaw } from 'vue'
import { firstFreeRow, setRows, storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { isChanged } from './sheet.ts'
import type { RecordIds, Sheet } from './sheet.ts'
import {
  allIds,
  fetchMissing,
  fetchRows,
  hasRowsBelow,
  idsSortedBy,
  idsWithStoredText,
  isFullyLoaded,
  loadedById,
} from './unloaded.ts'

const FROM_SERVER = 'nn'
const BELOW_LOADED_ROWS = 0
const AHEAD = 6 // screens of rows that are loaded before the user scrolls there

/** A search has brought these rows before their page was loaded. */
const foundBySearch = new WeakSet<Cells>()

export async function loadSheet(sheet: Sheet) {
  sheet.order = sheet.searchResult = undefined
  await loadPage(sheet)
  loadmore(sheet, 'bottom')
}

async function loadPage(sheet: Sheet, count?: number) {
  const loading: Promise<unknown> = setRows(FROM_SERVER, sheet, '', sheet.grid, count)
  sheet.failed = await loading.then(
    () => false,
    () => true,
  )
}

const loadedRows = ({ grid }: Sheet) =>
  grid!.options.data.filter((row) => storedRows.has(row) && !foundBySearch.has(row)).length

/** Loads the next rows. The sheet calls this when the user scrolls near the end, or taps the button there. */
export async function clickLoadMore(sheet: Sheet) {
  const { fa, grid, searchResult } = sheet
  // the server has not yet found the records to load, or its answer got lost
  if (searchResult?.searchedText) return sheet.failed ? search(sheet, searchResult.searchedText) : undefined
  const recordIds = searchResult ?? sheet.order
  if (!sheet.loadMore || sheet.excelin || (recordIds ?? sheet).isLoad === 'noMore' || !grid || !fa.optionid) return
  sheet.pageLoading = markRaw(recordIds ? loadListed(sheet, recordIds) : loadNextPage(sheet))
  await sheet.pageLoading
  loadmore(sheet, 'bottom')
}

async function loadNextPage(sheet: Sheet) {
  const { fa } = sheet
  const countBefore = loadedRows(sheet)
  // Colleagues may have added or deleted records, so that the pages have shifted. The count of loaded rows tells which
  // page to load next.
  fa.page = Math.floor(countBefore / fa.pageSize)
  do {
    fa.page++
    await loadPage(sheet, BELOW_LOADED_ROWS)
  } while (sheet.isLoad === 'more' && !sheet.failed && loadedRows(sheet) === countBefore)
  if (sheet.isLoad === 'noMore' && fa.page > 1) await listMissedRecords(sheet)
}

/** Finds missed records: after a colleague has deleted a record, the next page begins one record too late. */
async function listMissedRecords(sheet: Sheet) {
  const ids = await allIds(sheet).catch(() => [])
  const rowsById = loadedById(sheet)
  if (ids.some((id) => !rowsById.has(id))) sheet.order = { ids: markRaw(ids), isLoad: 'more' }
}

/** Loads until there are `enough` rows from `y` on. Returns false after a failure, or if the user stops it. */
export async function loadBelow(sheet: Sheet, y: number, enough = Infinity): Promise<boolean> {
  const { grid } = sheet
  const countMissing = () => enough - grid!.rows(y, grid!.lastFilledRow).length
  const areEnoughLoaded = () => !hasRowsBelow(sheet) || (loadedRows(sheet) > 0 && countMissing() <= 0)
  let awaited
  while (!areEnoughLoaded() && awaited !== sheet.pageLoading) await (awaited = sheet.pageLoading)
  if (areEnoughLoaded()) return true
  // not even the first rows could be loaded
  if (sheet.failed && !loadedRows(sheet)) {
    toast('加载失败！')
    return false
  }
  const loading = loadRest(sheet, countMissing())
  // a paste that begins meanwhile waits for these rows, and does not load them a second time
  sheet.pageLoading = markRaw(loading)
  return loading
}

async function loadRest(sheet: Sheet, missing: number): Promise<boolean> {
  const { grid } = sheet
  const findIds = sheet.searchResult ? foundIds : missing === Infinity ? allIds : idsBelow
  sheet.loadMore = false
  try {
    const rows = await fetchMissing(sheet, findIds, missing)
    if (!rows) return false
    if (sheet.searchResult) for (const row of rows) foundBySearch.add(row)
    grid!.put(firstFreeRow(grid!.options.data), rows, true)
    if (missing === Infinity) (sheet.searchResult ?? sheet.order ?? sheet).isLoad = 'noMore'
    return true
  } finally {
    sheet.loadMore = true
  }
}

/** The records below the loaded ones, without those that colleagues have added since. */
async function idsBelow(sheet: Sheet): Promise<string[]> {
  const ids = await allIds(sheet)
  const sortedIds = sheet.order && new Set(sheet.order.ids)
  if (sortedIds) return ids.filter((id) => sortedIds.has(id))
  const rows = loadedById(sheet)
  return ids.slice(ids.findLastIndex((id) => rows.has(id) && !foundBySearch.has(rows.get(id)!)) + 1)
}

const foundIds = async (sheet: Sheet) =>
  sheet.searchResult!.searchedText === undefined
    ? sheet.searchResult!.ids
    : idsWithStoredText(sheet, sheet.searchResult!.searchedText.trim())

async function loadListed(sheet: Sheet, recordIds: RecordIds) {
  const { fa, grid } = sheet
  sheet.loadMore = false
  try {
    const rowsById = loadedById(sheet)
    const unloaded = recordIds.ids.filter((id) => !rowsById.has(id))
    const idsToLoad = unloaded.slice(0, fa.pageSize)
    const rows = idsToLoad.length ? await fetchRows(sheet, idsToLoad) : []
    // the server leaves out records that colleagues have deleted
    const loaded = new Set(rows.map((row) => storedRows.get(row)!.record._id))
    if (loaded.size < idsToLoad.length)
      recordIds.ids = markRaw(recordIds.ids.filter((id) => loaded.has(id) || !idsToLoad.includes(id)))
    recordIds.isLoad = unloaded.length > idsToLoad.length ? 'more' : 'noMore'
    if (recordIds === sheet.searchResult) for (const row of rows) foundBySearch.add(row)
    grid!.put(firstFreeRow(grid!.options.data), rows, true)
    sheet.failed = false
  } catch {
    toast('加载失败！')
    sheet.failed = true
  } finally {
    sheet.loadMore = true
  }
}

/** Loads more near the bottom, but not while the user types: new rows would push down the one that he adds. */
export function loadmore(sheet: Sheet, direction: string) {
  if (direction !== 'bottom' || sheet.failed || sheet.mode !== 'selects') return
  if (sheet.grid!.frame.screensBelow() < AHEAD) void clickLoadMore(sheet)
}

/** Sorts the whole table, not only what is loaded: the first rows come at once, the others as the user scrolls. */
export async function sortBy(sheet: Sheet, x: number, descending: boolean) {
  if (isFullyLoaded(sheet) || sheet.excelin) return sheet.grid!.sort(x, descending)
  await waitFor(sortByServer(sheet, x, descending), '正在排序')
}

async function sortByServer(sheet: Sheet, x: number, descending: boolean) {
  const { grid, fa } = sheet
  const ids = await idsSortedBy(sheet, x, descending).catch(() => undefined)
  // The sheet often loads several pages, one after another. Sorting waits for the last of them.
  let awaited
  while (awaited !== sheet.pageLoading) await (awaited = sheet.pageLoading)
  const rows = ids && (await loadTopRows(sheet, ids.slice(0, fa.pageSize)))
  if (!rows) return
  sheet.order = { ids: markRaw(ids), isLoad: 'more' }
  // rows with unsaved changes stay, below the first page
  const unsaved = grid!.options.data.filter((row) => isChanged(row) && !rows.includes(row))
  sheet.history.undone.length = 0
  grid!.replaceAll([...rows, ...unsaved])
  grid!.frame.toTop()
  // a search under way loads its rows again, since sorting has removed them
  if (sheet.searchResult) sheet.searchResult.isLoad = 'more'
  loadmore(sheet, 'bottom')
}

/** Returns undefined after a failure. The sheet loads nothing else at the same time. */
async function loadTopRows(sheet: Sheet, ids: string[]): Promise<Cells[] | undefined> {
  const rowsById = loadedById(sheet)
  const missingIds = ids.filter((id) => !rowsById.has(id))
  sheet.loadMore = false
  try {
    const rows = missingIds.length ? await fetchRows(sheet, missingIds) : []
    for (const row of rows) rowsById.set(storedRows.get(row)!.record._id, row)
    return ids.flatMap((id) => (rowsById.has(id) ? [rowsById.get(id)!] : []))
  } catch {
    toast('加载失败！')
    return undefined
  } finally {
    sheet.loadMore = true
  }
}

/** Shows at once the loaded rows with this text, and then the rows that the server finds. */
export async function search(sheet: Sheet, text: string) {
  const soughtText = text.trim()
  sheet.searchResult =
    soughtText && !isFullyLoaded(sheet) && !sheet.excelin
      ? { ids: markRaw([]), isLoad: 'loading', searchedText: text }
      : undefined
  const { searchResult } = sheet
  sheet.grid!.search(text)
  if (!searchResult) return loadmore(sheet, 'bottom')
  const ids = await idsWithStoredText(sheet, soughtText).catch(() => undefined)
  // meanwhile the user searches for something else
  if (sheet.searchResult !== searchResult) return
  // without an answer the user can try again
  sheet.failed = !ids
  if (!ids) return sheet.grid!.draw()
  searchResult.searchedText = undefined
  searchResult.ids = markRaw(ids)
  searchResult.isLoad = ids.length ? 'more' : 'noMore'
  await clickLoadMore(sheet)
  sheet.grid!.draw()
}
