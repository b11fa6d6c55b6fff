/** What is selected, what the bar shows of it, and what a double tap on it means. */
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

/** Two selections within this time are one wish. */
const TWICE = 300

export function select(sheet: Sheet, from: Spot, to = from) {
  sheet.ends = markRaw({ from, to })
  mark(sheet, blockOf(from, to, sheet.grid!.options))
}

/** Rows have come in, maybe above what is selected: it goes along, and whoever is typing there goes on. */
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
  // the same address may have another row by now, and the same row another address
  if (sheet.shown?.row !== row || sheet.shown.x !== x) {
    sheet.shown = markRaw({ row, x })
    sheet.turn++
  }
  sheet.record = { ...stored.get(row)?.record, ...recordOf(sheet, row) }
  sheet.reason = refusals.get(row)?.reason ?? (lacksLines(sheet, row) ? NEEDS_LINES : '')
  const { typing } = sheet
  // answers that arrive meanwhile leave alone what is being typed
  const words = typing?.row === row && typing.x === x ? typing.words : undefined
  sheet.cellValue = x < 0 ? '' : (words ?? textOf(row[x], columns[x]!))
}

/** After a change of this row: the bar shows only the one that is selected. */
export function showRow(sheet: Sheet, row: Cells) {
  if (sheet.block && sheet.grid!.options.data[sheet.block.y1] === row) showValue(sheet)
}

/** A selection is made. The second one of the same row, or of everything, asks to delete it. */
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

/** What is chosen from a list or a calendar waits for a tap: the keyboard would only be in its way. */
const isTyped = ({ type, hidden, readOnly, selTbname, selisEdit }: Column) =>
  !hidden && !readOnly && Boolean(fieldOf(type).reports?.leave) && (!selTbname || selisEdit === true)

/**
 * The next cell to type in: the one below, as for the prices or the counts of all goods. A new row is written from left
 * to right, and then the next one. Resolves false where there is none.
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
  // what is typed next is not meant for a new record while there are others to come
  if (!isNew && isLast() && hasRowsBelow(sheet) && !(await waitFor(loadBelow(sheet, ey, 2)))) return false
  const y = right === undefined ? grid!.rowFrom(ey, 1) : ey
  if (y === undefined || sheet.shown !== shown) return false
  goTo(sheet, { x: right ?? typed[0] ?? ex, y })
  // the next key keeps the sheet from loading by itself
  loadmore(sheet, 'bottom')
  return true
}
