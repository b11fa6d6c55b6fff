/*
 * Makes a page from `RightsPage` and a table. A `title` in `settings` replaces the usual one,
 * because it is spread later.
 */
import type { TableData } from '#model/table.ts'
import type { ListSettings } from './listPage.ts'
import RightsPage from './RightsPage.vue'

export interface RightsSettings extends ListSettings {
  hiddenRows?: string[]
}

export const rightsPage = (table: TableData, settings: RightsSettings = {}) =>
  ({ ...RightsPage, table, settings: { title: '职位权限配置', ...settings } }) as typeof RightsPage
