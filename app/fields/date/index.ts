/** Differs from a date with its time only in what is shown and stored, which goes by the column's type. */
export { default } from '../datetime/index.ts'
