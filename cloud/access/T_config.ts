/** The records of this table hold the list of the app's pages, and the catalogue of its checks. */
export { keptByServer as default } from './rules/shared.ts'
