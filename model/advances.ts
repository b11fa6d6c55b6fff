/**
 * An advance is money that was paid, but has settled no debt yet. A user who later settles debts with the same customer
 * or supplier is told of the advance, because he may have to deduct it.
 */
import { difference, plain, sum } from './amount.ts'
import { formatDate } from './dates.ts'
import { POSTED, worthOf } from './posting.ts'
import { sumOfPositiveLines } from './record-amounts.ts'
import type { Doc, Filter } from './request.ts'

/** The `type` of a record whose lines the user types himself. */
export const TYPED_LINES = '自定义'

/**
 * With a settlement the app sends the ids of the advances that it has shown to the user. After the save the server
 * tells him of any advance that is not on this list.
 */
export const SEEN_ADVANCES = 'seen_ahead'

/** Advances are looked for only among the last payments of a customer or supplier. */
export const MOST_PAYMENTS_READ = 50

/** Returns the advances since the last settlement. Takes the payments of one customer or supplier, newest first. */
export function openAdvances(payments: Doc[]): Doc[] {
  const settled = payments.findIndex(({ type }) => type !== TYPED_LINES)
  return settled < 0 ? payments : payments.slice(0, settled)
}

/** Finds the lines that settle debts: a user may enter a customer's debts and his advance in the same receipt. */
export const settlingLinesOf = (payments: Doc[]): Filter => ({
  sid: { $in: payments.map(({ _id }) => _id) },
  ...POSTED,
})

/** Returns the payments with only that part of their sum which has settled no debt. */
export const withoutSettled = (payments: Doc[], settlingLines: Doc[]): Doc[] =>
  payments.flatMap((one) => {
    const settled = sumOfPositiveLines(settlingLines.filter(({ sid }) => sid === one._id))
    const dueAmount = difference(worthOf(one), settled)
    return dueAmount > 0 ? [{ ...one, dueAmount }] : []
  })

export function advancesInWords(advances: Doc[], tableTitle: string): string {
  const days = advances.map(({ register_date }) => formatDate(register_date, 'MM-DD').data)
  const span = [...new Set([days.at(-1), days[0]])].join('至')
  return `${span}另有${TYPED_LINES}${tableTitle}${plain(sum(...advances.map(worthOf)))}元`
}
