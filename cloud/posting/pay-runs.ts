/**
 * A pay run pays the piece work that was entered in its month. If a user changes this work after the run is stored, the
 * pay stays the same.
 */
import { toNumber } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { payRunsOfMonth } from './second-pay-run.ts'
import { partnerOf, vouchers, type Voucher } from './vouchers.ts'

export const payRunTable = vouchers.find(({ payMonthField }) => payMonthField)!

export const payRunsForWork = (db: Database, { gid, register_date }: Doc): Promise<Doc[]> =>
  payRunsOfMonth(db, payRunTable, gid, toNumber(register_date))

export async function payLinesOfMonth(db: Database, gid: string, time: number, who: Filter = {}, fields?: string[]) {
  const sids = (await payRunsOfMonth(db, payRunTable, gid, time)).map(({ _id }) => _id)
  return sids.length ? find(db, payRunTable.lineTable, { ...who, gid, sid: { $in: sids } }, { fields }) : []
}

/** Tells the user if the month's pay run is stored already, or if March's work, for example, is paid in April's run. */
export async function noteMonthOfPay(
  tx: Database,
  voucher: Voucher,
  recordAfter: Doc,
  recordBefore: Doc = {},
): Promise<string[]> {
  const worthAndWorker = (one: Doc) => {
    const worth = toNumber(worthOf(one))
    return worth && [worth, one[partnerOf(voucher)]].join()
  }
  const changesPay = worthAndWorker(recordAfter) !== worthAndWorker(recordBefore)
  if (!voucher.isPieceWork || !(changesPay || recordAfter.up_time !== recordBefore.up_time)) return []
  const [entered, worked] = [recordAfter.register_date, recordAfter.up_time].map(
    (day) => formatDate(day, 'YYYY-MM').data,
  )
  if (changesPay && (await payRunsForWork(tx, recordAfter)).length)
    return [`${entered}的工资已结算，本次改动没有计入工资，请核对`]
  return entered === worked || !toNumber(worthOf(recordAfter)) ? [] : [`${worked}的记工计入${entered}的工资`]
}
