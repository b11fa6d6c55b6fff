export { keptByAdministrator as default } from './rules/shared.ts'
