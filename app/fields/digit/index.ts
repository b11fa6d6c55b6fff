/** Columns use both names for numbers. */
export { default } from '../number/index.ts'
