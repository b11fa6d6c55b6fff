/** The menu of the cells in a spreadsheet page: a long press, a right click or the menu key opens it. */
import manifest from '#app/manifest.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { openFile } from '#app/kit/files.ts'
import { canPaste, pasteText } from '#app/kit/phone.ts'
import { asCsv } from './blocks.ts'
import { paste } from './clipboard.ts'
import { copy } from './copying.ts'
import type { Spot } from './grid.ts'
import { sortBy } from './paging.ts'
import { tableOf } from './printing.ts'
import { askToRemove } from './removal.ts'
import { goTo } from './selection.ts'
import { blankRow } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { textsFor } from './texts.ts'
import type { Text } from './texts.ts'
import { fetchMissing } from './unloaded.ts'

type Entry = [text: Text, run: (sheet: Sheet, spot: Spot) => unknown]

/**
 * The blank row goes in before the selection moves: below the last row, the spot has no row until
 * then.
 */
function insert(sheet: Sheet, spot: Spot) {
  sheet.grid!.put(spot.y, [blankRow(sheet)], true)
  goTo(sheet, spot)
}

/**
 * `x` is the index of the column. Sorting covers the whole table, so it may have to ask the server
 * when rows are still unloaded.
 */
const columnEntries: Entry[] = [
  ['DeployColumn', (sheet, { x }) => sheet.setDeployColumn(x)],
  ['orderAscending', (sheet, { x }) => sortBy(sheet, x, false)],
  ['orderDescending', (sheet, { x }) => sortBy(sheet, x, true)],
]

/**
 * Inserting after a row is inserting before the next one: from row 4, the blank row goes to 5.
 */
const rowEntries: Entry[] = [
  ['insertANewRowBefore', insert],
  ['insertANewRowAfter', (sheet, { x, y }) => insert(sheet, { x, y: y + 1 })],
  ['deleteSelectedRows', removeSelected],
]

const commonEntries: Entry[] = [
  ['copy', (sheet) => (sheet.block ? copy(sheet) : toast(textsFor(sheet.fa).noCellsSelected))],
  ['paste', async (sheet) => paste(sheet, await pasteText())],
  ['saveAs', saveAsFile],
  ['about', () => modal({ content: `${manifest.name}: ${manifest.description}`, showCancel: false })],
]

/**
 * Titles have a negative `y`: `{ x: 2, y: -1 }` gets the column entries, `{ x: 2, y: 0 }` the row
 * entries. The corner, where both are negative, gets just the common ones.
 */
export function menuAt({ x, y }: Spot): Entry[] {
  const isTitle = y < 0 && x >= 0
  const entriesHere = y >= 0 ? rowEntries : isTitle ? columnEntries : []
  return [...entriesHere, ...commonEntries.filter(([text]) => text !== 'paste' || canPaste())]
}

/**
 * The rows come from the selected block, not from the spot of the menu.
 */
function removeSelected(sheet: Sheet) {
  const { y1, y2 } = sheet.block!
  return askToRemove(sheet, sheet.grid!.rows(y1, y2), textsFor(sheet.fa).areYouSureToDeleteTheSelectedRows)
}

/** A CSV file without titles. By the mark at its beginning other programs know that it is UTF-8. */
export async function saveAsFile(sheet: Sheet) {
  // The file shall hold the unloaded rows too. An empty list goes on to the file; a missing one
  // ends the saving.
  const unloadedRows = await fetchMissing(sheet)
  if (!unloadedRows) return
  // The first row of the table holds the titles.
  const [, ...rows] = tableOf(sheet.grid!.options, unloadedRows)
  openFile(new Blob([`\ufeff${asCsv(rows)}`], { type: 'text/csv' }), 'zuvTable.csv').catch(() => toast('打开文件失败!'))
}
