import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import ListPage from './ListPage.vue'

export interface ListSettings {
  /** The end of the title, usually "记录". */
  titleSuffix?: string
  title?: string
  /** Pictures and colours of the card's icon, in the order of the states that it shows. */
  icon?: [string[], string[]]
  /** The page loads once the app knows the user's company. Pages of personal tables usually don't wait. */
  waitsForCompany?: boolean
  /** The page always opens in this mode of `list-master/modes.ts`. For example, `friendId` lists the user's friends. */
  mode?: string
  start?: (fa: PageData) => void
  afterDeletion?: (record: Doc) => unknown
}

export const listPage = (table: TableData, settings: ListSettings = {}) =>
  ({ ...ListPage, table, settings }) as typeof ListPage
