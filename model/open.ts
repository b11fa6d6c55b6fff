/** Which debts and jobs are open, and what is left of them: filters, sums, cards and the books take it from here. */
import { difference, plain, sum, toNumber } from './amount.ts'
import { isUsed, worthOf } from './posting.ts'
import type { Doc, Filter } from './request.ts'

/** What is due of a record: money, or for a delivery's line the pieces for which a worker is paid. */
export type Due = 'dueAmount' | 'quantity'

/**
 * `rest` holds what is left of a record on which something is booked; 0 when that is nothing. Other records have no
 * `rest`, nor have those that were settled before there was such a field.
 */
export const isPartlyBooked = ({ rest }: Doc) => toNumber(rest) !== 0

export const isOpen = (record: Doc) => !isUsed(record) || isPartlyBooked(record)

const dueOf = (record: Doc, due: Due) => (due === 'quantity' ? record.quantity : worthOf(record))

export const leftOf = (record: Doc, due: Due): unknown => record.rest ?? dueOf(record, due)

const fields = { dueAmount: ['$dueAmount', '$amount'], quantity: ['$quantity'] }

/** The hint beside what is due of a record, while only a part of it is settled. */
export const restBeside = (record: Doc, field: string) =>
  isPartlyBooked(record) && field === ('dueAmount' in record ? 'dueAmount' : 'quantity')
    ? `未结${plain(record.rest)}`
    : ''

/** What is due of a record, in a sum that the back end makes. */
export const dueIn = (due: Due) => ({ $ifNull: fields[due] })

/** The same for what is left of an open one. */
export const leftIn = (due: Due) => ({ $ifNull: ['$rest', ...fields[due]] })

/** Finds the open records, by an index of their own; of what costs nothing there is nothing to receive or to pay. */
export const OPEN: Filter = { $open: true }

/** Finds the open records on a waiting list. A user can take some off it. */
export const WAITING: Filter = { ...OPEN, noCalculate: { $ne: 1 } }

/** What is left of a record when all this is booked on it. What has the other sign settles nothing: sums leave it out. */
export function restAfter(record: Doc, due: Due, booked: unknown[]): number {
  const whole = dueOf(record, due)
  const sign = Math.sign(toNumber(whole))
  const left = difference(whole, sum(...booked.filter((one) => toNumber(one) * sign > 0)))
  return left * sign > 0 ? left : 0
}
