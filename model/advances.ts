/** Money paid in advance, before there was a debt to settle with it: users may deduct it from the next settlement. */
import { plain, sum } from './amount.ts'
import { formatDate } from './dates.ts'
import { worthOf } from './posting.ts'
import type { Doc } from './request.ts'

/** The `type` of a receipt or payment that settles no records: the user has typed its lines himself. */
export const FREE = '自定义'

/** A settlement's field with the ids of the advances that the app has told its user of: the server tells the others. */
export const SEEN_ADVANCES = 'seen_ahead'

/** App and server look for advances among so many of a partner's last payments. */
export const LAST_PAYMENTS = 50

/** Of a partner's payments, the newest first, those since the last settlement. */
export function openAdvances(payments: Doc[]): Doc[] {
  const settled = payments.findIndex(({ type }) => type !== FREE)
  return settled < 0 ? payments : payments.slice(0, settled)
}

/** Tells the user the days and the sum of the advances; `title` is the Chinese name of their table. */
export function advancesInWords(ahead: Doc[], title: string): string {
  const days = ahead.map(({ register_date }) => formatDate(register_date, 'MM-DD').data)
  const span = [...new Set([days.at(-1), days[0]])].join('至')
  return `${span}另有${FREE}${title}${plain(sum(...ahead.map(worthOf)))}元`
}
