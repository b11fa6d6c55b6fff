/** The columns of spreadsheet pages, as a company has arranged them, or a user for tables of his own. */
export { keptByMembers as default } from './rules/shared.ts'
