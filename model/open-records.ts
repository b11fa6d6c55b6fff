/** Open records: debts that are not fully paid, and delivered goods whose piece work is not fully paid. */
import { difference, plain, sum, toNumber } from './amount.ts'
import { isUsed, worthOf } from './posting.ts'
import type { Doc, Filter } from './request.ts'

/** The field that says how much is to be paid: `dueAmount` for a debt, `quantity` for piece work. */
export type Due = 'dueAmount' | 'quantity'

/** A payment stores in `rest` what is left to pay. Unpaid records, and some paid long ago, have no `rest`. */
export const isPartlyPaid = ({ rest }: Doc) => toNumber(rest) !== 0

export const isOpen = (record: Doc) => !isUsed(record) || isPartlyPaid(record)

const dueOf = (record: Doc, due: Due) => (due === 'quantity' ? record.quantity : worthOf(record))

export const leftOf = (record: Doc, due: Due): unknown => record.rest ?? dueOf(record, due)

const dueFields = { dueAmount: ['$dueAmount', '$amount'], quantity: ['$quantity'] }

export const restHint = (record: Doc, field: string) =>
  isPartlyPaid(record) && field === ('dueAmount' in record ? 'dueAmount' : 'quantity')
    ? `未结${plain(record.rest)}`
    : ''

/** In a request, `dueIn` makes the database use the whole amount of each record, `leftIn` only what is left to pay. */
export const dueIn = (due: Due) => ({ $ifNull: dueFields[due] })

export const leftIn = (due: Due) => ({ $ifNull: ['$rest', ...dueFields[due]] })

/** The server knows the word `$open`, and has an index for it. This filter leaves out debts of 0. */
export const OPEN: Filter = { $open: true }

/** Finds the records on waiting lists. `noCalculate` marks records that a user has taken off the list. */
export const WAITING: Filter = { ...OPEN, noCalculate: { $ne: 1 } }

/** Returns what is left after these payments. A payment counts only if it has the same sign as the debt. */
export function restAfter(record: Doc, due: Due, payments: unknown[]): number {
  const whole = dueOf(record, due)
  const sign = Math.sign(toNumber(whole))
  const left = difference(whole, sum(...payments.filter((one) => toNumber(one) * sign > 0)))
  return left * sign > 0 ? left : 0
}
