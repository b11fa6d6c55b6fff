import type { TableData } from '#model/table.ts'
import type { ListSettings } from './listPage.ts'
import RightsPage from './RightsPage.vue'

export interface RightsSettings extends ListSettings {
  /** Display names that have no row. */
  without?: string[]
}

/** The rights matrix that a form of this table keeps in one of its fields. */
export const rightsPage = (table: TableData, settings: RightsSettings = {}) =>
  ({ ...RightsPage, table, settings: { title: '职位权限配置', ...settings } }) as typeof RightsPage
