/** Regions, with the first digits of identity numbers from there. Only the check `isCardID` reads them. */
export { keptByServer as default } from './rules/shared.ts'
