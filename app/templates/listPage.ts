import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import ListPage from './ListPage.vue'

export interface ListSettings {
  /** Ends the title, after the table's name. Usually "记录". */
  titleSuffix?: string
  /** The whole title. */
  title?: string
  /** Pictures and colours of the card's state icon. */
  icon?: [string[], string[]]
  /** Whether the page waits for a company. Usually it does, unless the table is personal. */
  waitsForCompany?: boolean
  /** In this mode the page always lists the user's own records, whatever its address says. */
  mode?: string
  /** Prepares the page before the records are loaded. */
  start?: (fa: PageData) => void
  /** What follows after the user has deleted a record. */
  deleted?: (record: Doc) => unknown
}

export const listPage = (table: TableData, settings: ListSettings = {}) =>
  ({ ...ListPage, table, settings }) as typeof ListPage
