/** How each company arranges the columns of its spreadsheet pages, and each user those of his personal tables. */
export { keptByMembers as default } from './rules/shared.ts'
