/** The table `Table` holds the column settings of spreadsheet pages. They belong to a company, or to one user. */
export { keptByMembers as default } from './rules/shared.ts'
