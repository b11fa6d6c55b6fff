import type { ComponentCustomProperties } from 'vue'
import type { TableData } from '#model/table.ts'
import type SheetgridMaster from '#app/components/sheetgrid-master/sheetgrid-master.vue'
import type { Calculate } from '#app/components/sheetgrid-master/sheet.ts'
import TablePage from './TablePage.vue'

interface Calculating extends Pick<ComponentCustomProperties, '$href' | '$life' | '$request'> {
  master: () => InstanceType<typeof SheetgridMaster>
}

export interface TableSettings {
  /**
   * For a sheet with the user's own rows. If a link to it has another user's id, the page closes at once. Without this
   * setting such a link shows the user his own rows.
   */
  ownIdOnly?: boolean
  /** Called after each entry. It works out, for example, the ratios of all shareholders from their amounts. */
  calculate?: (this: Calculating, ...block: Parameters<Calculate>) => unknown
}

export const tablePage = (table: TableData, settings: TableSettings = {}) =>
  ({ ...TablePage, table, settings }) as typeof TablePage
