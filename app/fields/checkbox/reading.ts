export { default } from '../switch/reading.ts'
