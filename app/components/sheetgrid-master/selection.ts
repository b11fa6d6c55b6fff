/** The user selects cells of a spreadsheet page. If he selects a single cell, a bar shows its value. */
import { markRaw } from 'vue'
import type { Column } from '#model/table.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { fieldOf } from '#app/fields/index.ts'
import { waitFor } from '#app/kit/dialogs.ts'
import { addressOf, blockOf, isCell, isEverything, hasFirstCell, isRow } from './blocks.ts'
import { textOf } from '#app/fields/readings.ts'
import { isBlank } from './grid.ts'
import type { Block, Spot } from './grid.ts'
import { lacksLines, NEEDS_LINES } from './locks.ts'
import { loadSheet, loadBelow, loadmore } from './paging.ts'
import { askToRemove, removeAll } from './removal.ts'
import { recordOf, refusals } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { hasRowsBelow } from './unloaded.ts'

const TWICE = 300 // milliseconds between the two taps of a double tap

export function select(sheet: Sheet, from: Spot, to = from) {
  sheet.ends = markRaw({ from, to })
  setSelection(sheet, blockOf(from, to, sheet.grid!.options))
}

/** Rows were inserted above the selected cells: the selection moves down with its rows. */
export function moveWithRows(sheet: Sheet, at: number, count: number) {
  const { block, ends } = sheet
  if (!block || block.y1 < at) return
  const movedDown = ({ x, y }: Spot) => ({ x, y: y < 0 ? y : y + count })
  sheet.ends = markRaw({ from: movedDown(ends!.from), to: movedDown(ends!.to) })
  setSelection(sheet, { ...block, y1: block.y1 + count, y2: block.y2 + count }, true)
}

function setSelection(sheet: Sheet, block: Block, isMoved = false) {
  sheet.grid!.frame.frameCells(block, isMoved)
  sheet.block = block
  sheet.cellXY = addressOf(block)
  sheet.ex = isCell(block) ? block.x1 : ''
  sheet.ey = isCell(block) ? block.y1 : ''
  showValue(sheet)
}

export function showValue(sheet: Sheet) {
  const { columns, data } = sheet.grid!.options
  if (!sheet.block) return
  const { x1, y1, x2, y2 } = sheet.block
  const end = data.length - 1
  // the selected rows may have been deleted
  if (y2 > end) return select(sheet, { x: x1, y: Math.min(y1, end) }, { x: x2, y: end })
  const row = data[y1]!
  const x = sheet.ex === '' ? -1 : sheet.ex
  // another row may stand at the same address after the user has sorted or deleted rows
  if (sheet.shown?.row !== row || sheet.shown.x !== x) {
    sheet.shown = markRaw({ row, x })
    sheet.barKey++
  }
  sheet.record = { ...storedRows.get(row)?.record, ...recordOf(sheet, row) }
  sheet.reason = refusals.get(row)?.reason ?? (lacksLines(sheet, row) ? NEEDS_LINES : '')
  const { typing } = sheet
  // the answer of the server to an earlier value must not replace what the user is typing
  const words = typing?.row === row && typing.x === x ? typing.words : undefined
  sheet.cellValue = x < 0 ? '' : (words ?? textOf(row[x], columns[x]!))
}

export function showIfSelected(sheet: Sheet, row: Cells) {
  if (sheet.block && sheet.grid!.options.data[sheet.block.y1] === row) showValue(sheet)
}

/**
 * After a double tap on a row number the user is asked whether to delete the row. After a double tap on the corner of
 * the sheet he is asked whether to delete all records.
 */
export function askOnDoubleTap(sheet: Sheet) {
  const { block, grid, cellXY } = sheet
  const isAgain = sheet.justTapped === cellXY
  sheet.justTapped = cellXY
  sheet.$life.later(TWICE, () => (sheet.justTapped = ''))
  if (!isAgain || !block) return
  const row = grid!.options.data[block.y1]!
  if (isRow(block, grid!.options) && hasFirstCell(row)) void askToRemove(sheet, [row]).then(() => showValue(sheet))
  else if (isEverything(block, grid!.options)) void clearSheet(sheet)
}

async function clearSheet(sheet: Sheet) {
  if (!(await removeAll(sheet))) return
  sheet.fa.page = 1
  sheet.grid!.remove([...sheet.grid!.options.data])
  showValue(sheet)
  await loadSheet(sheet)
}

export const firstCell = ({ grid }: Sheet): Spot => ({
  x: grid!.options.columns.findIndex(({ hidden }) => !hidden),
  y: grid!.rowNear(0, 0),
})

export function goTo(sheet: Sheet, spot: Spot, from = spot) {
  select(sheet, from, spot)
  sheet.grid!.frame.scrollTo(spot)
}

/** Whether the user can type into this column, and need not choose from a list or a calendar. */
const isTyped = ({ type, hidden, readOnly, selTbname, selisEdit }: Column) =>
  !hidden && !readOnly && Boolean(fieldOf(type).reports?.leave) && (!selTbname || selisEdit === true)

/**
 * Enter leads to the cell below, since prices and counts are typed downwards. In a new row it leads to the right, and
 * from its end to the next row. Returns false if the selection stays.
 */
export async function goToNextCell(sheet: Sheet): Promise<boolean> {
  const { ex, ey, grid, shown } = sheet
  if (ex === '' || ey === '') return false
  const { columns, data } = grid!.options
  const row = data[ey]!
  const isNew = !storedRows.has(row) && (row === sheet.newRow || isBlank(row))
  const stops = isNew ? columns.flatMap((column, x) => (isTyped(column) ? [x] : [])) : [ex]
  const right = stops.find((x) => x > ex)
  const isNextBlank = () => isBlank(data[grid!.rowFrom(ey, 1) ?? -1] ?? [])
  // Before the selection moves into an empty row, the sheet loads the next records, if the server has any. Otherwise
  // the user would add a new record by mistake.
  if (!isNew && isNextBlank() && hasRowsBelow(sheet) && !(await waitFor(loadBelow(sheet, ey, 2)))) return false
  const y = right === undefined ? grid!.rowFrom(ey, 1) : ey
  if (y === undefined || sheet.shown !== shown) return false
  goTo(sheet, { x: right ?? stops[0] ?? ex, y })
  // loads the rows below now, since the sheet loads nothing while the user types
  loadmore(sheet, 'bottom')
  return true
}
