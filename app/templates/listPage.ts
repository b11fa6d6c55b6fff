import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import ListPage from './ListPage.vue'

export interface ListSettings {
  /** The end of the title, usually "记录". */
  titleSuffix?: string
  title?: string
  /** Pictures and colours of the card's state icon. */
  icon?: [string[], string[]]
  /** Usually all pages but those of personal tables wait for the company. */
  waitsForCompany?: boolean
  /** The page then always lists the records of the user himself, as if its address had this option. */
  mode?: string
  start?: (fa: PageData) => void
  deleted?: (record: Doc) => unknown
}

export const listPage = (table: TableData, settings: ListSettings = {}) =>
  ({ ...ListPage, table, settings }) as typeof ListPage
