import type { TableData } from '#model/table.ts'
import MenuPage from './MenuPage.vue'

/** A menu over the directories below the page's own. */
export const menuPage = (table: TableData) => ({ ...MenuPage, table }) as typeof MenuPage
