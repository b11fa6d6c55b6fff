/** The user copies, cuts and pastes cells of a spreadsheet page. */
import { numberingOf } from '#model/numbers.ts'
import type { Column } from '#model/table.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { modal, toast, waitFor, type Say } from '#app/kit/dialogs.ts'
import { pause } from '#app/kit/life.ts'
import { fromTable } from './blocks.ts'
import { canBeTyped, textOf, valueOf } from '#app/fields/readings.ts'
import { calculate } from './checks.ts'
import { copyCells, copy, lacksRows, lastCopy, loadWholeColumns } from './copying.ts'
import { addToHistory, Step } from './history.ts'
import { isLocked, lacksLines, mayChange, NEEDS_LINES, NO_RIGHT } from './locks.ts'
import { lookUpNames } from './lookups.ts'
import { loadBelow } from './paging.ts'
import { select } from './selection.ts'
import { blankRow, delaySaving, referenceOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { clear, setCell } from './typing.ts'

const MOST_REFUSALS_SHOWN = 8
const ROWS_AT_ONCE = 50 // a paste of more rows shows its progress after each block of this size

export function onClipboard(sheet: Sheet, event: ClipboardEvent) {
  if (!sheet.block || sheet.mode !== 'selects') return
  event.preventDefault()
  if (event.type === 'paste') return void paste(sheet, event.clipboardData?.getData('text/plain') ?? '')
  const isCut = event.type === 'cut'
  // some rows are still to be loaded, and this event can't wait: `copy` writes the text to the clipboard later
  if (lacksRows(sheet)) return void copy(sheet).then((isCopied) => isCopied && isCut && clear(sheet))
  event.clipboardData?.setData('text/plain', copyCells(sheet))
  if (isCut) clear(sheet)
}

/** A cell copied from a sheet of the app: in the same column its value is pasted, elsewhere only its text. */
interface Source {
  row: Cells
  column: Column
}

interface Pasted {
  row: Cells
  x: number
  text: string
  source?: Source
}

export const paste = (sheet: Sheet, text: string) => delaySaving(sheet, fillFrom(sheet, text))

async function fillFrom(sheet: Sheet, text: string) {
  if (!text || !sheet.block) return
  const grid = sheet.grid!
  const copiedLines = fromTable(text)
  // a single line fills all rows of a selected column
  if (copiedLines.length === 1 && !(await loadWholeColumns(sheet))) return void (sheet.hasPasteFailed = true)
  const lines = repeatToFill(sheet, copiedLines)
  const { x1, y1: start } = sheet.block
  const firstRow = grid.options.data[start]!
  // the records to paste over must be loaded: otherwise the pasted rows would be added as new ones
  if (start <= grid.lastFilledRow && !(await loadBelow(sheet, start, lines.length)))
    return void (sheet.hasPasteFailed = true)
  // meanwhile the first row may have moved, and the user may have selected other cells
  const y1 = grid.yOf(firstRow)
  const existing = grid.rows(y1).slice(0, lines.length)
  const missingCount = lines.length - existing.length
  if (existing.some((row) => isLocked(sheet, row)) || (missingCount && !mayChange(sheet.fa, false)))
    return toast(NO_RIGHT)
  const blank = Array.from({ length: missingCount }, () => blankRow(sheet))
  if (blank.length) grid.put(grid.options.data.length, blank, true)
  const rows = grid.rows(y1).slice(0, lines.length)

  const step = new Step()
  addToHistory(sheet, step)
  const isOwnCopy = text.replaceAll('\r\n', '\n') === lastCopy?.text
  const refusedTexts = new Set<string>()
  const cells = cellsFor(sheet, x1, lines, rows, isOwnCopy, refusedTexts)
  const forgetNames = lookUpNames(sheet.fa, grid.options.columns, cells.flat())
  const fillAll = async (say?: Say) => {
    for (let at = 0; at < cells.length; at += ROWS_AT_ONCE) {
      say?.(`${at}/${lines.length}条`)
      // lets the phone draw the progress
      if (say) await pause()
      const some = cells.slice(at, at + ROWS_AT_ONCE).flat()
      for (const answer of await Promise.all(some.map((one) => pasteCell(sheet, one, step))))
        if (answer) refusedTexts.add(answer)
    }
  }
  sheet.isPasting = true
  try {
    await (lines.length > ROWS_AT_ONCE ? waitFor(fillAll) : fillAll())
  } finally {
    sheet.isPasting = false
    forgetNames()
  }
  for (const x of new Set(cells.flat().map((one) => one.x))) calculate(sheet, { x1: x, y1, x2: x, y2: y1 })
  grid.fit(rows)
  if (rows.some((row) => lacksLines(sheet, row))) toast(NEEDS_LINES)
  if (!refusedTexts.size) return
  await modal({ title: '这些内容没有填入', content: firstLinesOf([...refusedTexts]), showCancel: false })
  // the message has taken the focus from the sheet
  select(sheet, sheet.ends!.from, sheet.ends!.to)
}

/** Two copied rows that are pasted over six selected ones are written three times. */
function repeatToFill({ block, ends, grid }: Sheet, lines: string[][]) {
  const { x1, y1, x2, y2 } = block!
  const isWhole = ends!.from.y < 0
  // A single copied line fills the whole selected column. If the user has copied several lines, or selected several
  // whole columns, the text is pasted once.
  if (isWhole && (lines.length > 1 || x1 < x2)) return lines
  const times = grid!.rows(y1, isWhole ? grid!.lastFilledRow : y2).length / lines.length
  return Number.isInteger(times) && times > 1 ? Array<string[][]>(times).fill(lines).flat() : lines
}

/**
 * Whether the user has copied these cells here, and then changed them in another program. Two signs show it: every
 * pasted line includes the hidden columns, and in at least one line the texts of these columns are unchanged.
 */
function wasChangedOutside(first: Column, lines: string[][]) {
  if (!lastCopy || lastCopy.columns[0] !== first) return false
  const { columns, text } = lastCopy
  const hiddenPlaces = columns.flatMap((column, k) => (column.hidden ? [k] : []))
  const hiddenTexts = (line: string[]) => hiddenPlaces.map((k) => line[k]).join('\t')
  const copiedTexts = new Set(fromTable(text).map(hiddenTexts))
  return (
    hiddenPlaces.length > 0 &&
    lines.every((line) => line.length === columns.length) &&
    lines.some((line) => copiedTexts.has(hiddenTexts(line)))
  )
}

function cellsFor(
  sheet: Sheet,
  x1: number,
  lines: string[][],
  rows: Cells[],
  isOwnCopy: boolean,
  refusedTexts: Set<string>,
): Pasted[][] {
  const grid = sheet.grid!
  const { columns } = grid.options
  const isChangedCopy = !isOwnCopy && wasChangedOutside(columns[x1]!, lines)
  const targetColumns = columns.flatMap(({ hidden }, x) =>
    x >= x1 && (isOwnCopy || isChangedCopy || !hidden) ? [x] : [],
  )
  return lines.map((line, y) => {
    const row = rows[y]!
    const beyond = isOwnCopy ? [] : line.slice(targetColumns.length).filter((text) => text.trim())
    for (const text of beyond) refusedTexts.add(`第${grid.yOf(row) + 1}行 没有列可填：${shorten(text.trim())}`)
    const copy = isOwnCopy ? lastCopy?.rows[y % lastCopy.rows.length] : undefined
    const cells = line.slice(0, targetColumns.length).map((text, k) => {
      const source = copy && { row: copy, column: lastCopy!.columns[k]! }
      return { row, x: targetColumns[k]!, text: text.trim(), source }
    })
    // the copy of a record gets a number of its own
    const isNewRecord = isOwnCopy && line.length > 1 && !storedRows.has(row)
    if (isNewRecord) return cells.filter(({ x }) => !isNumbered(columns[x]!))
    return isChangedCopy ? cells.filter(({ x }) => !columns[x]!.hidden) : cells
  })
}

const isNumbered = (column: Column) => numberingOf(column) !== undefined

async function pasteCell(sheet: Sheet, { row, x, text, source }: Pasted, step: Step): Promise<string> {
  const { grid } = sheet
  const { columns } = grid!.options
  const column = columns[x]!
  const oldText = textOf(row[x], column)
  if (!source && text === oldText) return ''
  // a copied row includes cells that can't be filled: the user needs no message about them
  if (column.readOnly) return text && !source ? `${column.title}：不能填写` : ''
  const isSameColumn = source?.column === column
  // a pasted name must not replace contact persons, for example: their telephone numbers would be lost
  const isProtected = oldText !== '' && !canBeTyped(column)
  const value = isSameColumn ? deepCopy(source!.row[x]) : isProtected ? undefined : valueOf(text, column)
  const reference = isSameColumn ? source!.row[columns.findIndex(({ id }) => id === referenceOf(column))] : ''
  const reason = value === undefined ? '请重新输入' : await setCell(sheet, row, x, value, step, reference || '')
  if (!reason || !text) return ''
  // cuts the column's title off the reason: the message has it already
  const [why = ''] = reason.split(`.${column.title} `).slice(1)
  return `第${grid!.yOf(row) + 1}行 ${column.title}：${shorten(text)}${why && `（${why.replace(/；$/, '')}）`}`
}

const shorten = (text: string) => text.replace(/^(.{16}).+/su, '$1…')

const firstLinesOf = (refusedTexts: string[]) =>
  [
    ...refusedTexts.slice(0, MOST_REFUSALS_SHOWN),
    ...(refusedTexts.length > MOST_REFUSALS_SHOWN ? [`……共${refusedTexts.length}处`] : []),
  ].join('\n')
