/** The rows of a spreadsheet page that the user may not change or add. */
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { Sheet } from './sheet.ts'

export const NO_RIGHT = '权限不足'

/** Until the user's rights are loaded, the sheet lets him change everything. The server still checks his rights. */
const may = ({ waitsForRights, permission }: PageData, right: 'add' | 'edit' | 'del') =>
  waitsForRights || permission[right]

export const mayChange = (fa: PageData, isStored: boolean) => may(fa, isStored ? 'edit' : 'add')
export const mayRemove = (fa: PageData) => may(fa, 'del')

export const isLocked = ({ fa }: Sheet, row: Cells) => !mayChange(fa, storedRows.has(row))

export const NEEDS_LINES = '表格中不能新增：金额由明细得出，请从列表添加'

/** The amount of a receipt, a payment or piece work is the sum of its lines, which a user can add only on the form. */
export function lacksLines({ fa }: Sheet, row: Cells): boolean {
  const { columns } = fa.tb_options!
  const lines = columns.findIndex(({ type }) => type === 'cardArray')
  const isSum = columns.some(({ id, readOnly }) => id === 'amount' && readOnly)
  return isSum && lines >= 0 && !storedRows.has(row) && !row[lines]?.length
}
