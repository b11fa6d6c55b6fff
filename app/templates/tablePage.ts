import type { ComponentCustomProperties } from 'vue'
import type { TableData } from '#model/table.ts'
import type SheetgridMaster from '#app/components/sheetgrid-master/sheetgrid-master.vue'
import type { Calculate } from '#app/components/sheetgrid-master/sheet.ts'
import TablePage from './TablePage.vue'

/** What the page lends to its arithmetic. */
interface Calculating extends Pick<ComponentCustomProperties, '$href' | '$life' | '$request'> {
  master: () => InstanceType<typeof SheetgridMaster>
}

export interface TableSettings {
  /** A personal table opens only at its user's own id; others show the user's own rows at any. */
  ownIdOnly?: boolean
  /** The entity's own arithmetic, after each check of a block of cells. */
  calculate?: (this: Calculating, ...block: Parameters<Calculate>) => unknown
}

/** All records of one owner as a spreadsheet. */
export const tablePage = (table: TableData, settings: TableSettings = {}) =>
  ({ ...TablePage, table, settings }) as typeof TablePage
