import type { TableData } from '#model/table.ts'
import type { EditSettings } from './editPage.ts'
import LinePage from './LinePage.vue'

/** Of an editor page's settings those that a line has use for. */
export type LineSettings = Pick<EditSettings, 'calculate' | 'start' | 'otherSuffix'>

/** The page of one line, over the line table: of a line that names another record, and of a free one. */
export const linePage = (table: TableData, settings: LineSettings = {}) =>
  ({ ...LinePage, table, settings }) as typeof LinePage
