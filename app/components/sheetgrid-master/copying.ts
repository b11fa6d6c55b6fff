/** Cells on their way to other programs. */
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

/**
 * What was copied last: other programs get texts of what their users see, while the sheet itself keeps the hour of a
 * day and the record behind a name.
 */
export let lastCopy: { text: string; columns: Column[]; rows: Cells[] } | undefined

export function copiedText({ block, grid }: Sheet) {
  const { x1, y1, x2, y2 } = block!
  const { columns } = grid!.options
  const rows = grid!.rows(y1, y2)
  const text = asTable(textsOf(rows, columns, x1, x2))
  // what a copied cell refers to may stand outside the block
  lastCopy = { text, columns: columns.slice(x1, x2 + 1), rows: rows.map((row) => deepCopy(row)) }
  return text
}

/** Resolves whether the selected cells have been copied. */
export async function copy(sheet: Sheet): Promise<boolean> {
  const wasOpen = lacksRows(sheet)
  if (!(await loadWholeColumns(sheet))) return false
  const isCopied = await copyText(copiedText(sheet))
  // a browser copies for a while after a key or a touch
  toast(isCopied ? '已复制' : wasOpen ? '全部记录已加载，请再复制一次' : '复制失败！')
  return isCopied
}

/** Whole columns are selected, of which the sheet has loaded only the beginning. */
export const lacksRows = (sheet: Sheet) => sheet.ends!.from.y < 0 && hasRowsBelow(sheet)

/** Whoever selects whole columns means all of the table. Resolves false when it does not come. */
export async function loadWholeColumns(sheet: Sheet): Promise<boolean> {
  if (!lacksRows(sheet)) return true
  const ends = sheet.ends!
  // whoever has gone on to other cells does not mean those
  if (!(await loadBelow(sheet, 0)) || sheet.ends !== ends) return false
  select(sheet, ends.from, ends.to)
  return true
}
