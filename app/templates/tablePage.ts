import type { ComponentCustomProperties } from 'vue'
import type { TableData } from '#model/table.ts'
import type SheetgridMaster from '#app/components/sheetgrid-master/sheetgrid-master.vue'
import type { Calculate } from '#app/components/sheetgrid-master/sheet.ts'
import TablePage from './TablePage.vue'

/** What the table's own arithmetic may use of the page. */
interface Calculating extends Pick<ComponentCustomProperties, '$href' | '$life' | '$request'> {
  master: () => InstanceType<typeof SheetgridMaster>
}

export interface TableSettings {
  /** A personal table opens only with its user's own id. Without this any id shows his rows. */
  ownIdOnly?: boolean
  /** The table's own arithmetic, after a block of cells was checked. */
  calculate?: (this: Calculating, ...block: Parameters<Calculate>) => unknown
}

/** The page of a table's sheet. */
export const tablePage = (table: TableData, settings: TableSettings = {}) =>
  ({ ...TablePage, table, settings }) as typeof TablePage
