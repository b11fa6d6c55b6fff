/** The user copies the selected cells of a spreadsheet page. */
import type { Column } from '#model/table.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast } from '#app/kit/dialogs.ts'
import { copyText } from '#app/kit/phone.ts'
import { asTable, textsOf } from './blocks.ts'
import { loadBelow } from './paging.ts'
import { select } from './selection.ts'
import type { Sheet } from './sheet.ts'
import { hasRowsBelow } from './unloaded.ts'

/** The last copied cells with their values: the clipboard has only their texts. */
export let lastCopy: { text: string; columns: Column[]; rows: Cells[] } | undefined

export function copyCells({ block, grid }: Sheet) {
  const { x1, y1, x2, y2 } = block!
  const { columns } = grid!.options
  const rows = grid!.rows(y1, y2)
  const text = asTable(textsOf(rows, columns, x1, x2))
  // keeps whole rows: the id of a customer may stand outside the selected columns
  lastCopy = { text, columns: columns.slice(x1, x2 + 1), rows: rows.map((row) => deepCopy(row)) }
  return text
}

export async function copy(sheet: Sheet): Promise<boolean> {
  const hadToLoad = lacksRows(sheet)
  if (!(await loadWholeColumns(sheet))) return false
  const isCopied = await copyText(copyCells(sheet))
  // browsers allow copying only for seconds after a key or a touch, and loading may have taken longer
  toast(isCopied ? '已复制' : hadToLoad ? '全部记录已加载，请再复制一次' : '复制失败！')
  return isCopied
}

/** Whether the user has selected whole columns, and some of their rows are not loaded yet. */
export const lacksRows = (sheet: Sheet) => sheet.ends!.from.y < 0 && hasRowsBelow(sheet)

/** Returns false if the rows can't be loaded, or if the user selects other cells meanwhile. */
export async function loadWholeColumns(sheet: Sheet): Promise<boolean> {
  if (!lacksRows(sheet)) return true
  const ends = sheet.ends!
  if (!(await loadBelow(sheet, 0)) || sheet.ends !== ends) return false
  select(sheet, ends.from, ends.to)
  return true
}
