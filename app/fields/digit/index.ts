/** Both names are in use for numbers. */
export { default } from '../number/index.ts'
