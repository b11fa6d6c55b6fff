/** Piece work is paid with the month in which it was entered. What becomes of it later is in nobody's wages. */
import { toNumber } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { recordsOfMonth } from './once-a-month.ts'
import { partnerOf, vouchers, type Voucher } from './vouchers.ts'

export const payRunTable = vouchers.find(({ onceAMonth }) => onceAMonth)!

/** The pay runs that have counted it. */
export const runsThatPaid = (db: Database, { gid, register_date }: Doc): Promise<Doc[]> =>
  recordsOfMonth(db, payRunTable, gid, toNumber(register_date))

/** What people were paid for the month in which a time lies; who is in several pay runs has several lines. */
export async function linesPaidFor(db: Database, gid: string, time: number, who: Filter = {}, fields?: string[]) {
  const sids = (await recordsOfMonth(db, payRunTable, gid, time)).map(({ _id }) => _id)
  return sids.length ? find(db, payRunTable.lineTable, { ...who, gid, sid: { $in: sids } }, { fields }) : []
}

/** The list shows the day of the work: who has entered it in another month hears with which one it is paid. */
export async function noteMonthOfPay(tx: Database, voucher: Voucher, after: Doc, before: Doc = {}): Promise<string[]> {
  const paid = (one: Doc) => [toNumber(worthOf(one)), toNumber(worthOf(one)) && one[partnerOf(voucher)]].join()
  const isPaidAnew = paid(after) !== paid(before)
  if (!voucher.isPieceWork || !(isPaidAnew || after.up_time !== before.up_time)) return []
  const [entered, worked] = [after.register_date, after.up_time].map((day) => formatDate(day, 'YYYY-MM').data)
  if (isPaidAnew && (await runsThatPaid(tx, after)).length)
    return [`${entered}的工资已结算，本次改动没有计入工资，请核对`]
  return entered === worked || !toNumber(worthOf(after)) ? [] : [`${worked}的记工计入${entered}的工资`]
}
