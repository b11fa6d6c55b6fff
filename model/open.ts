/** Which debts are not paid yet and for which goods no worker is paid yet, and what is left of both. */
import { difference, plain, sum, toNumber } from './amount.ts'
import { isUsed, worthOf } from './posting.ts'
import type { Doc, Filter } from './request.ts'

/** What is due of a record: money, or for a delivery's line the pieces for which a worker is paid. */
export type Due = 'dueAmount' | 'quantity'

/**
 * Once a part of a record is paid, its field `rest` holds what is left, and 0 when all is paid. Records without any
 * payment have no `rest`, nor have those that were settled before the field existed.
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

/** Stands for what is due of a record in a request for a sum, which the back end works out. */
export const dueIn = (due: Due) => ({ $ifNull: fields[due] })

/** Stands for what is left of an open record in such a request. */
export const leftIn = (due: Due) => ({ $ifNull: ['$rest', ...fields[due]] })

/** Finds the open records, for which the database has an index. Records that cost nothing are never open. */
export const OPEN: Filter = { $open: true }

/** Finds the open records of a waiting list; `noCalculate` marks those that a user has taken off it. */
export const WAITING: Filter = { ...OPEN, noCalculate: { $ne: 1 } }

/** What is left of a record after these payments. One with the other sign settles nothing, and is left out. */
export function restAfter(record: Doc, due: Due, booked: unknown[]): number {
  const whole = dueOf(record, due)
  const sign = Math.sign(toNumber(whole))
  const left = difference(whole, sum(...booked.filter((one) => toNumber(one) * sign > 0)))
  return left * sign > 0 ? left : 0
}
