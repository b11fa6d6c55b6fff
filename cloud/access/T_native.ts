/** Regions, with the digits by which their identity numbers begin. Only the check `isCardID` reads them. */
export { keptByServer as default } from './rules/shared.ts'
