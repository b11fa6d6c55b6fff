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
import { goesOn } from './whole.ts'

/**
 * What was copied last: other programs get texts of what their users see, while the sheet itself keeps the hour of a
 * day and the record behind a name.
 */
export let own: { text: string; columns: Column[]; rows: Cells[] } | undefined

export function copied({ block, grid }: Sheet) {
  const { x1, y1, x2, y2 } = block!
  const { columns } = grid!.options
  const rows = grid!.rows(y1, y2)
  const text = asTable(textsOf(rows, columns, x1, x2))
  // what a copied cell refers to may stand outside the block
  own = { text, columns: columns.slice(x1, x2 + 1), rows: rows.map((row) => deepCopy(row)) }
  return text
}

/** Resolves whether the selected cells have been copied. */
export async function copy(sheet: Sheet): Promise<boolean> {
  const wasOpen = isOpen(sheet)
  if (!(await completed(sheet))) return false
  const isCopied = await copyText(copied(sheet))
  // a browser copies for a while after a key or a touch
  toast(isCopied ? '已复制' : wasOpen ? '全部记录已加载，请再复制一次' : '复制失败！')
  return isCopied
}

/** Whole columns are selected, of which the sheet has loaded only the beginning. */
export const isOpen = (sheet: Sheet) => sheet.ends!.from.y < 0 && goesOn(sheet)

/** Whoever selects whole columns means all of the table. Resolves false when it does not come. */
export async function completed(sheet: Sheet): Promise<boolean> {
  if (!isOpen(sheet)) return true
  const ends = sheet.ends!
  // whoever has gone on to other cells does not mean those
  if (!(await loadBelow(sheet, 0)) || sheet.ends !== ends) return false
  select(sheet, ends.from, ends.to)
  return true
}
