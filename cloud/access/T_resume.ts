export { seenByAdministrator as default } from './rules/shared.ts'
