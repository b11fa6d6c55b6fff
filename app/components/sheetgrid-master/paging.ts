/** Loads the owner's records page by page, ahead of the eye. */
import { setRows, stored } from '#app/common/sheet/sheetRows.ts'
import { ownerOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'

/** So many screens of rows wait below the one in sight. */
const AHEAD = 6

/** The first page takes the first rows of the sheet; the others follow those in use. */
export async function load(sheet: Sheet) {
  await loadPage(sheet)
  loadmore(sheet, 'bottom')
}

async function loadPage(sheet: Sheet, count?: number) {
  sheet.matchObj = ownerOf(sheet)
  const loading: Promise<unknown> = setRows('nn', sheet, '', sheet.grid, count)
  sheet.failed = await loading.then(
    () => false,
    () => true,
  )
}

const loadedRows = ({ grid }: Sheet) => grid!.options.data.filter((row) => stored.has(row)).length

export async function clickLoadMore(sheet: Sheet) {
  const { fa, grid } = sheet
  if (!sheet.loadMore || sheet.excelin || sheet.isLoad === 'noMore' || !grid || !fa.optionid) return
  const before = loadedRows(sheet)
  // rows that were added or deleted since have moved the pages
  fa.page = Math.floor(before / fa.pageSize)
  do {
    fa.page++
    await loadPage(sheet, 0)
  } while (sheet.isLoad === 'more' && !sheet.failed && loadedRows(sheet) === before)
  loadmore(sheet, 'bottom')
}

/**
 * Reaching the bottom loads more; after a failure only the user's own wish does. Who types in the last row stays there,
 * and has not come for what would arrive above him.
 */
export function loadmore(sheet: Sheet, direction: string) {
  if (direction !== 'bottom' || sheet.failed || sheet.mode !== 'selects') return
  if (sheet.grid!.frame.screensBelow() < AHEAD) void clickLoadMore(sheet)
}
