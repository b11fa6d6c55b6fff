/** The names of all tables and columns. */
export { keptByServer as default } from './rules/shared.ts'
