/** The selected cells, what the bar below the sheet shows of them, and what a double tap on them does. */
import { markRaw } from 'vue'
import type { Column } from '#model/table.ts'
import { stored } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { fieldOf } from '#app/fields/index.ts'
import { waitFor } from '#app/kit/dialogs.ts'
import { addressOf, blockOf, isCell, isEverything, isFilled, isRow } from './blocks.ts'
import { textOf } from '#app/fields/readings.ts'
import { isBlank } from './grid.ts'
import type { Block, Spot } from './grid.ts'
import { lacksLines, NEEDS_LINES } from './locks.ts'
import { load, loadBelow, loadmore } from './paging.ts'
import { askToRemove, removeAll } from './removal.ts'
import { recordOf, refusals } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { hasRowsBelow } from './unloaded.ts'

const TWICE = 300 // milliseconds between the two taps of a double tap

export function select(sheet: Sheet, from: Spot, to = from) {
  sheet.ends = markRaw({ from, to })
  mark(sheet, blockOf(from, to, sheet.grid!.options))
}

/** When rows have come in above the selected cells, the selection moves with its rows, and the user goes on typing. */
export function moveWithRows(sheet: Sheet, at: number, count: number) {
  const { block, ends } = sheet
  if (!block || block.y1 < at) return
  const lower = ({ x, y }: Spot) => ({ x, y: y < 0 ? y : y + count })
  sheet.ends = markRaw({ from: lower(ends!.from), to: lower(ends!.to) })
  mark(sheet, { ...block, y1: block.y1 + count, y2: block.y2 + count }, true)
}

function mark(sheet: Sheet, block: Block, isMoved = false) {
  sheet.grid!.frame.mark(block, isMoved)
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
  // rows that were deleted are no longer selected
  if (y2 > end) return select(sheet, { x: x1, y: Math.min(y1, end) }, { x: x2, y: end })
  const row = data[y1]!
  const x = sheet.ex === '' ? -1 : sheet.ex
  // compares the row itself: after sorting or deleting another row may stand at the same address
  if (sheet.shown?.row !== row || sheet.shown.x !== x) {
    sheet.shown = markRaw({ row, x })
    sheet.turn++
  }
  sheet.record = { ...stored.get(row)?.record, ...recordOf(sheet, row) }
  sheet.reason = refusals.get(row)?.reason ?? (lacksLines(sheet, row) ? NEEDS_LINES : '')
  const { typing } = sheet
  // the server's answer to an earlier value must not replace what the user is typing
  const words = typing?.row === row && typing.x === x ? typing.words : undefined
  sheet.cellValue = x < 0 ? '' : (words ?? textOf(row[x], columns[x]!))
}

/** Shows the change of a row in the bar, if it is the selected one. */
export function showRow(sheet: Sheet, row: Cells) {
  if (sheet.block && sheet.grid!.options.data[sheet.block.y1] === row) showValue(sheet)
}

/** A double tap on a row's number, or on the corner, asks whether to delete the row, or everything. */
export function selected(sheet: Sheet) {
  const { block, grid, cellXY } = sheet
  const isAgain = sheet.justSelected === cellXY
  sheet.justSelected = cellXY
  sheet.$life.later(TWICE, () => (sheet.justSelected = ''))
  if (!isAgain || !block) return
  const row = grid!.options.data[block.y1]!
  if (isRow(block, grid!.options) && isFilled(row)) void askToRemove(sheet, [row]).then(() => showValue(sheet))
  else if (isEverything(block, grid!.options)) void clearSheet(sheet)
}

async function clearSheet(sheet: Sheet) {
  if (!(await removeAll(sheet))) return
  sheet.fa.page = 1
  sheet.grid!.remove([...sheet.grid!.options.data])
  showValue(sheet)
  await load(sheet)
}

export const firstCell = ({ grid }: Sheet): Spot => ({
  x: grid!.options.columns.findIndex(({ hidden }) => !hidden),
  y: grid!.rowNear(0, 0),
})

export function goTo(sheet: Sheet, spot: Spot, from = spot) {
  select(sheet, from, spot)
  sheet.grid!.frame.reveal(spot)
}

/** Whether the user types here, and does not choose from a list or a calendar. */
const isTyped = ({ type, hidden, readOnly, selTbname, selisEdit }: Column) =>
  !hidden && !readOnly && Boolean(fieldOf(type).reports?.leave) && (!selTbname || selisEdit === true)

/**
 * Enter leads to the cell below: prices and counts are typed downwards. A new row is filled from left to right, and
 * then the next one. Resolves false where there is no next cell.
 */
export async function goToNextCell(sheet: Sheet): Promise<boolean> {
  const { ex, ey, grid, shown } = sheet
  if (ex === '' || ey === '') return false
  const { columns, data } = grid!.options
  const row = data[ey]!
  const isNew = !stored.has(row) && (row === sheet.begun || isBlank(row))
  const typed = isNew ? columns.flatMap((column, x) => (isTyped(column) ? [x] : [])) : [ex]
  const right = typed.find((x) => x > ex)
  const isLast = () => isBlank(data[grid!.rowFrom(ey, 1) ?? -1] ?? [])
  // the next record may not be loaded yet: the user would type into a new one
  if (!isNew && isLast() && hasRowsBelow(sheet) && !(await waitFor(loadBelow(sheet, ey, 2)))) return false
  const y = right === undefined ? grid!.rowFrom(ey, 1) : ey
  if (y === undefined || sheet.shown !== shown) return false
  goTo(sheet, { x: right ?? typed[0] ?? ex, y })
  // once the user types again the sheet loads nothing by itself
  loadmore(sheet, 'bottom')
  return true
}
