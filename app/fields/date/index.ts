/** Like `datetime`, but without the time of the day: `calendar/kinds.ts` leaves it out. */
export { default } from '../datetime/index.ts'
