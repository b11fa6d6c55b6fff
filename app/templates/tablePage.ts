import type { TableData } from '#model/table.ts'
import type { Calculate } from '#app/components/sheetgrid-master/sheet.ts'
import TablePage from './TablePage.vue'

export interface TableSettings {
  /** The entity's own arithmetic, after each check of a block of cells. */
  calculate?: (this: any, ...block: Parameters<Calculate>) => unknown
}

/** All records of one owner as a spreadsheet. */
export const tablePage = (table: TableData, settings: TableSettings = {}) =>
  ({ ...TablePage, table, settings }) as typeof TablePage
