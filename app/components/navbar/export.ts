import { toast } from '#app/kit/dialogs.ts'
import type { MainEvent } from '#app/templates/entityPage.ts'

/** Writes the rows that a list or an editor hands over into a spreadsheet file. */
export function excelout1(_event: MainEvent) {
  toast('导出Excel还没有上线')
}
