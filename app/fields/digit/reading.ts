export { default } from '../number/reading.ts'
