/** The names of all tables and columns, for other programs. No page reads them. */
export { keptByServer as default } from './rules/shared.ts'
