export { keptByServer as default } from './rules/shared.ts'
