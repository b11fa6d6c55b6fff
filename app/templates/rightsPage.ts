import type { TableData } from '#model/table.ts'
import type { ListSettings } from './listPage.ts'
import RightsPage from './RightsPage.vue'

export interface RightsSettings extends ListSettings {
  /** Modules that are left out, by their names. */
  without?: string[]
}

/** The page of a position's rights, which its form keeps in one of the fields. */
export const rightsPage = (table: TableData, settings: RightsSettings = {}) =>
  ({ ...RightsPage, table, settings: { title: '职位权限配置', ...settings } }) as typeof RightsPage
