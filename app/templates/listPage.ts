import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import ListPage from './ListPage.vue'

export interface ListSettings {
  /** Follows the table's name in the title; "记录" without one. */
  titleSuffix?: string
  /** Stands in place of both. */
  title?: string
  /** Pictures and colours of the card's state icon. */
  icon?: [string[], string[]]
  /** Personal tables do not wait for a company, others do, unless this says otherwise. */
  waitsForCompany?: boolean
  /** In this mode the page always lists what belongs to its user, whatever it was opened with. */
  mode?: string
  /** What else the page sets in its data before the records load. */
  start?: (fa: PageData) => void
  /** What else follows when a record was deleted. */
  deleted?: (record: Doc) => unknown
}

/** A list page over a table. */
export const listPage = (table: TableData, settings: ListSettings = {}) =>
  ({ ...ListPage, table, settings }) as typeof ListPage
