import type { TableData } from '#model/table.ts'
import type { EditSettings } from './editPage.ts'
import LinePage from './LinePage.vue'

export type LineSettings = Pick<EditSettings, 'calculate' | 'start' | 'otherSuffix'>

export const linePage = (table: TableData, settings: LineSettings = {}) =>
  ({ ...LinePage, table, settings }) as typeof LinePage

/** For records of the type 自定义: the user types their lines himself, and picks no goods, debts or deliveries. */
export const freeLinePage = linePage
