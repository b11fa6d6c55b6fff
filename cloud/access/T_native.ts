/** The regions by which numbers of identity cards begin. */
export { keptByServer as default } from './rules/shared.ts'
