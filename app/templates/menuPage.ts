/*
 * Copies `MenuPage` for each table, so the shared component itself stays unchanged.
 */
import type { TableData } from '#model/table.ts'
import MenuPage from './MenuPage.vue'

export const menuPage = (table: TableData) => ({ ...MenuPage, table }) as typeof MenuPage
