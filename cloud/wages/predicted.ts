/** The home tab shows a worker his pay for a month: the sum that he may expect, or that he was paid. */
import { sum, toNumber } from '#model/amount.ts'
import { monthOf, type Period } from '#model/attendance.ts'
import { payLine, prediction } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import { currentJob } from '#model/staff.ts'
import { payLinesOfMonth, payRunTable } from '#cloud/posting/pay-runs.ts'
import type { Database } from '#cloud/store/index.ts'
import { staffOf } from './records.ts'
import { earningsOf, cardOf } from './lines.ts'

/** Returns undefined for a user who is not on the staff. `isPaid` marks a month for which he has been paid. */
export async function predictedLine(db: Database, gid: string, uid: string, period: Period): Promise<Doc | undefined> {
  const staff = currentJob(await staffOf(db, gid, { name_fid: uid }))
  if (!staff) return undefined
  const paid = await paidLine(db, gid, staff, period)
  if (paid) return paid
  const [own] = await earningsOf(db, gid, period, [staff])
  const line = payLine(staff, own!.earned, prediction)
  return line && { ...line, productId: cardOf(staff) }
}

/** These are not added up: if several pay runs pay a worker for one month, each run has all his days of that month. */
const DAYS = ['bubbDays', 'goodDays']

async function paidLine(db: Database, gid: string, staff: Doc, { start, end }: Period): Promise<Doc | undefined> {
  const month = monthOf(start)
  const isWholeMonth = start <= month.start && end >= month.end
  if (!isWholeMonth) return undefined
  const lines = await payLinesOfMonth(db, gid, start, { productId: staff._id })
  if (!lines.length) return undefined
  const amounts = payRunTable.lineColumns.filter(({ type }) => type === 'number').map(({ id }) => id)
  const total = Object.fromEntries(
    amounts.map((id) => {
      const values = lines.map((line) => toNumber(line[id]))
      return [id, DAYS.includes(id) ? Math.max(...values) : sum(...values)]
    }),
  )
  return { ...total, productId: cardOf(staff), isPaid: true }
}
