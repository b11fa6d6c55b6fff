/** Piece work is paid with the month in which it was entered. What becomes of it later is in nobody's wages. */
import { toNumber } from '#model/amount.ts'
import { formatDate } from '#model/dates.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import { ofMonth } from './once.ts'
import { partnerOf, vouchers, type Voucher } from './vouchers.ts'

export const wages = vouchers.find(({ onceAMonth }) => onceAMonth)!

/** The pay runs that have counted it. */
export const runsWith = (db: Database, { gid, register_date }: Doc): Promise<Doc[]> =>
  ofMonth(db, wages, gid, toNumber(register_date))

/** What people were paid for the month in which a time lies; who is in several pay runs has several lines. */
export async function paidFor(db: Database, gid: string, time: number, who: Filter = {}, fields?: string[]) {
  const sids = (await ofMonth(db, wages, gid, time)).map(({ _id }) => _id)
  return sids.length ? find(db, wages.lineTable, { ...who, gid, sid: { $in: sids } }, { fields }) : []
}

/** The list shows the day of the work: who has entered it in another month hears with which one it is paid. */
export async function inWhichWages(tx: Database, voucher: Voucher, after: Doc, before: Doc = {}): Promise<string[]> {
  const paid = (one: Doc) => [toNumber(worthOf(one)), toNumber(worthOf(one)) && one[partnerOf(voucher)]].join()
  const isPaidAnew = paid(after) !== paid(before)
  if (!voucher.isPieceWork || !(isPaidAnew || after.up_time !== before.up_time)) return []
  const [entered, worked] = [after.register_date, after.up_time].map((day) => formatDate(day, 'YYYY-MM').data)
  if (isPaidAnew && (await runsWith(tx, after)).length) return [`${entered}的工资已结算，本次改动没有计入工资，请核对`]
  return entered === worked || !toNumber(worthOf(after)) ? [] : [`${worked}的记工计入${entered}的工资`]
}
