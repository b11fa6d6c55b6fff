/** Money that was paid before there was anything to settle with it. The next settlement may count it in. */
import { plain, sum } from './amount.ts'
import { formatDate } from './dates.ts'
import { worthOf } from './posting.ts'
import type { Doc } from './request.ts'

/** The type of a voucher whose lines name no records. */
export const FREE = '自定义'

/** A settlement is sent with this field: the ids of advances of which its user has read. */
export const SEEN_ADVANCES = 'seen_ahead'

/** So many of a partner's last payments are looked through. */
export const LAST_PAYMENTS = 50

/** Of a partner's payments, the newest first, those since the last settlement. */
export function openAdvances(payments: Doc[]): Doc[] {
  const settled = payments.findIndex(({ type }) => type !== FREE)
  return settled < 0 ? payments : payments.slice(0, settled)
}

/** `title` is what such a payment is called. */
export function advancesInWords(ahead: Doc[], title: string): string {
  const days = ahead.map(({ register_date }) => formatDate(register_date, 'MM-DD').data)
  const span = [...new Set([days.at(-1), days[0]])].join('至')
  return `${span}另有${FREE}${title}${plain(sum(...ahead.map(worthOf)))}元`
}
