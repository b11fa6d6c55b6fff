import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type ListMaster from '#app/components/list-master/list-master.vue'
import type { PageData, Tool } from '#app/common/data/com.ts'
import ChoicePage from './ChoicePage.vue'
import type { ListSettings } from './listPage.ts'

export interface Choosing {
  /** Returns the ticked rows. If there are none, the user is told so. */
  chosenRows: () => Doc[] | undefined
  master: () => InstanceType<typeof ListMaster>
  $href: (url: string) => unknown
}

export interface ChoiceSettings extends ListSettings {
  title: string
  /** The tools in the bar. Commands that begin with "save" go to `choose`, the others to the list. */
  tools: (fa: PageData) => Record<string, Tool> | Promise<Record<string, Tool>>
  choose: (this: Choosing, command: string, fa: PageData) => unknown
}

/** A list on which the user ticks rows and makes something of them, such as a receipt from unpaid deliveries. */
export const choicePage = (table: TableData, settings: ChoiceSettings) =>
  ({ ...ChoicePage, table, settings }) as typeof ChoicePage
