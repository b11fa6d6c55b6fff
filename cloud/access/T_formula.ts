/** Formulas by which goods are counted in a second unit. */
export { keptByMembers as default } from './rules/shared.ts'
