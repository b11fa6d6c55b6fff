import type { TableData } from '#model/table.ts'
import type { Calculate } from '#app/components/sheetgrid-master/sheet.ts'
import TablePage from './TablePage.vue'

export interface TableSettings {
  /** A personal table opens only at its user's own id; others show the user's own rows at any. */
  ownIdOnly?: boolean
  /** The entity's own arithmetic, after each check of a block of cells. */
  calculate?: (this: any, ...block: Parameters<Calculate>) => unknown
}

/** All records of one owner as a spreadsheet. */
export const tablePage = (table: TableData, settings: TableSettings = {}) =>
  ({ ...TablePage, table, settings }) as typeof TablePage
