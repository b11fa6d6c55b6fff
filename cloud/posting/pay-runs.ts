/** A pay run pays the piece work that was entered in its month. Later changes of that work are in nobody's wages. */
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

/** A person has a line in each pay run of the month that pays him. */
export async function linesPaidFor(db: Database, gid: string, time: number, who: Filter = {}, fields?: string[]) {
  const sids = (await recordsOfMonth(db, payRunTable, gid, time)).map(({ _id }) => _id)
  return sids.length ? find(db, payRunTable.lineTable, { ...who, gid, sid: { $in: sids } }, { fields }) : []
}

/** The list shows the day of the work. A user who enters it in a later month reads that it is paid with that one. */
export async function noteMonthOfPay(tx: Database, voucher: Voucher, after: Doc, before: Doc = {}): Promise<string[]> {
  const paid = (one: Doc) => [toNumber(worthOf(one)), toNumber(worthOf(one)) && one[partnerOf(voucher)]].join()
  const isPaidAnew = paid(after) !== paid(before)
  if (!voucher.isPieceWork || !(isPaidAnew || after.up_time !== before.up_time)) return []
  const [entered, worked] = [after.register_date, after.up_time].map((day) => formatDate(day, 'YYYY-MM').data)
  if (isPaidAnew && (await runsThatPaid(tx, after)).length)
    return [`${entered}的工资已结算，本次改动没有计入工资，请核对`]
  return entered === worked || !toNumber(worthOf(after)) ? [] : [`${worked}的记工计入${entered}的工资`]
}
