import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type ListMaster from '#app/components/list-master/list-master.vue'
import type { PageData, Tool } from '#app/common/data/com.ts'
import ChoicePage from './ChoicePage.vue'
import type { ListSettings } from './listPage.ts'

/** What `choose` may use of the page. */
export interface Choosing {
  chosenRows: () => Doc[] | undefined
  /** The list, which knows how to settle rows. */
  master: () => InstanceType<typeof ListMaster>
  $href: (url: string) => unknown
}

export interface ChoiceSettings extends ListSettings {
  title: string
  /** What the bar offers. The page itself handles commands that begin with "save". */
  tools: (fa: PageData) => Record<string, Tool> | Promise<Record<string, Tool>>
  /** Does what the user has tapped: one of the commands that begin with "save". */
  choose: (this: Choosing, command: string, fa: PageData) => unknown
}

/** A list page on which the user ticks rows, and makes something of them. */
export const choicePage = (table: TableData, settings: ChoiceSettings) =>
  ({ ...ChoicePage, table, settings }) as typeof ChoicePage
