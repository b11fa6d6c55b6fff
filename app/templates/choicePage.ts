import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type ListMaster from '#app/components/list-master/list-master.vue'
import type { PageData, Tool } from '#app/common/data/com.ts'
import ChoicePage from './ChoicePage.vue'
import type { ListSettings } from './listPage.ts'

/** What the page lends to the work on its rows. */
export interface Choosing {
  take: () => Doc[] | undefined
  /** The list, which knows how to settle rows. */
  master: () => InstanceType<typeof ListMaster>
  $href: (url: string) => unknown
}

export interface ChoiceSettings extends ListSettings {
  title: string
  /** What the bar offers; commands that begin with "save" are the page's own. */
  tools: (fa: PageData) => Record<string, Tool> | Promise<Record<string, Tool>>
  /** One of these commands was given. */
  choose: (this: Choosing, command: string, fa: PageData) => unknown
}

/** A list whose rows are ticked, and made into something else. */
export const choicePage = (table: TableData, settings: ChoiceSettings) =>
  ({ ...ChoicePage, table, settings }) as typeof ChoicePage
