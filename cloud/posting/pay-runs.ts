/** A pay run pays the piece work that was entered in its month. What users change of it afterwards, no run pays. */
import { toNumber } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { recordsOfMonth } from './once-a-month.ts'
import { partnerOf, vouchers, type Voucher } from './vouchers.ts'

export const payRunTable = vouchers.find(({ onceAMonth }) => onceAMonth)!

/** The pay runs of the month in which a piece-work record was entered. */
export const runsThatPaid = (db: Database, { gid, register_date }: Doc): Promise<Doc[]> =>
  recordsOfMonth(db, payRunTable, gid, toNumber(register_date))

/** The lines of all pay runs for the month; `who` finds those of one person. */
export async function linesPaidFor(db: Database, gid: string, time: number, who: Filter = {}, fields?: string[]) {
  const sids = (await recordsOfMonth(db, payRunTable, gid, time)).map(({ _id }) => _id)
  return sids.length ? find(db, payRunTable.lineTable, { ...who, gid, sid: { $in: sids } }, { fields }) : []
}

/** Piece work is paid with the month in which a user enters it. He reads so when it was done in another month. */
export async function noteMonthOfPay(tx: Database, voucher: Voucher, after: Doc, before: Doc = {}): Promise<string[]> {
  const paid = (one: Doc) => [toNumber(worthOf(one)), toNumber(worthOf(one)) && one[partnerOf(voucher)]].join()
  const isPaidAnew = paid(after) !== paid(before)
  if (!voucher.isPieceWork || !(isPaidAnew || after.up_time !== before.up_time)) return []
  const [entered, worked] = [after.register_date, after.up_time].map((day) => formatDate(day, 'YYYY-MM').data)
  if (isPaidAnew && (await runsThatPaid(tx, after)).length)
    return [`${entered}的工资已结算，本次改动没有计入工资，请核对`]
  return entered === worked || !toNumber(worthOf(after)) ? [] : [`${worked}的记工计入${entered}的工资`]
}
