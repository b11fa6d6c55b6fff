/** How users have set up the columns of a page. */
export { keptByMembers as default } from './rules/shared.ts'
