/** The same as `datetime`, but without the time of the day, which `calendar/kinds.ts` leaves out. */
export { default } from '../datetime/index.ts'
