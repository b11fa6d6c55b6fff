export { keptByMembers as default } from './rules/shared.ts'
