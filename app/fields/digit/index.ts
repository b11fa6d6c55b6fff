/** Another name of the type `number`, which some columns use. */
export { default } from '../number/index.ts'
