/** Like a date with its time: `kinds.ts` knows what differs. */
export { default } from '../datetime/index.ts'
