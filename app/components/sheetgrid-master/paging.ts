/** Loads the owner's records page by page, ahead of the eye: as the table has them, in an order, or those looked for. */
import { markRaw } from 'vue'
import { firstFreeRow, setRows, stored } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { isChanged } from './sheet.ts'
import type { Listed, Sheet } from './sheet.ts'
import { allIds, fetchMissing, fetchRows, hasRowsBelow, idsBy, idsWith, isFullyLoaded, loadedById } from './unloaded.ts'

/** So many screens of rows wait below the one in sight. */
const AHEAD = 6

/** Rows that a search has brought ahead of their page. */
const foundBySearch = new WeakSet<Cells>()

/** The first page takes the first rows of the sheet; the others follow those in use. */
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
  // rows that were added or deleted since have moved the pages
  fa.page = Math.floor(before / fa.pageSize)
  do {
    fa.page++
    await loadPage(sheet, 0)
  } while (sheet.isLoad === 'more' && !sheet.failed && loadedRows(sheet) === before)
  if (sheet.isLoad === 'noMore' && fa.page > 1) await findMissing(sheet)
}

/** Where others have deleted records meanwhile, as many have slipped from one page into another that was there before. */
async function findMissing(sheet: Sheet) {
  const ids = await allIds(sheet).catch(() => [])
  const known = loadedById(sheet)
  if (ids.some((id) => !known.has(id))) sheet.order = { ids: markRaw(ids), isLoad: 'more' }
}

/**
 * Loads what stands below the rows that are shown until there are `enough` from `y` on, or all. Resolves false when they
 * don't come: the user knows why.
 */
export async function loadBelow(sheet: Sheet, y: number, enough = Infinity): Promise<boolean> {
  const { grid } = sheet
  const missing = () => enough - grid!.rows(y, grid!.end).length
  const isThere = () => !hasRowsBelow(sheet) || (loadedRows(sheet) > 0 && missing() <= 0)
  for (let known; !isThere() && known !== sheet.arriving;) await (known = sheet.arriving)
  if (isThere()) return true
  // nobody knows over what would be pasted
  if (sheet.failed && !loadedRows(sheet)) {
    toast('加载失败！')
    return false
  }
  const loading = loadRest(sheet, missing())
  // what is pasted a second time meanwhile finds these rows instead of fetching them again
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

/** Without what others have added since: nobody means it by the rows that stand below those he sees. */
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
    // what does not come has been deleted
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

/**
 * Reaching the bottom loads more; after a failure only the user's own wish does. Who types in the last row stays there,
 * and has not come for what would arrive above him.
 */
export function loadmore(sheet: Sheet, direction: string) {
  if (direction !== 'bottom' || sheet.failed || sheet.mode !== 'selects') return
  if (sheet.grid!.frame.screensBelow() < AHEAD) void clickLoadMore(sheet)
}

/** The whole table in the order of a column: its first rows come at once, the others as they are scrolled to. */
export async function sortBy(sheet: Sheet, x: number, descending: boolean) {
  const { grid, fa } = sheet
  if (isFullyLoaded(sheet) || sheet.excelin) return grid!.sort(x, descending)
  const ids = await waitFor(idsBy(sheet, x, descending), '正在排序').catch(() => undefined)
  await sheet.arriving
  const rows = ids && (await loadFirst(sheet, ids.slice(0, fa.pageSize)))
  if (!rows) return
  sheet.order = { ids: markRaw(ids), isLoad: 'more' }
  // what is not saved stays here, and comes after the first
  const unsaved = grid!.options.data.filter((row) => isChanged(row) && !rows.includes(row))
  sheet.history.undone.length = 0
  grid!.show([...rows, ...unsaved])
  grid!.frame.toTop()
  // of what a search has found only the first rows are left
  if (sheet.found) sheet.found.isLoad = 'more'
  loadmore(sheet, 'bottom')
}

/** Undefined when they don't come. Until they are there nothing else arrives. */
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

/** Shows what is loaded at once, and then what else the table has. */
export async function search(sheet: Sheet, text: string) {
  const wanted = text.trim()
  sheet.found =
    wanted && !isFullyLoaded(sheet) && !sheet.excelin ? { ids: markRaw([]), isLoad: 'loading', asked: text } : undefined
  const { found } = sheet
  sheet.grid!.search(text)
  if (!found) return loadmore(sheet, 'bottom')
  const ids = await idsWith(sheet, wanted).catch(() => undefined)
  // another search has begun
  if (sheet.found !== found) return
  // what is loaded is not all that the table may have
  sheet.failed = !ids
  if (!ids) return sheet.grid!.draw()
  found.asked = undefined
  found.ids = markRaw(ids)
  found.isLoad = ids.length ? 'more' : 'noMore'
  await clickLoadMore(sheet)
  sheet.grid!.draw()
}
