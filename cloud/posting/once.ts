/** A month that has been settled is settled again only by somebody who knows of it. */
import { plain } from '#model/amount.ts'
import { monthOf } from '#model/attendance.ts'
import { formatDate, timeOf } from '#model/dates.ts'
import { numberingOf } from '#model/numbers.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { Save } from '#model/voucher.ts'
import { find, Refusal, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import { takeTurn } from './turn.ts'
import type { Voucher } from './vouchers.ts'

/** The records of the month in which a time lies. */
export function ofMonth(db: Database, { tbname, onceAMonth = '' }: Voucher, gid: string, time: number): Promise<Doc[]> {
  const { start, end } = monthOf(time)
  return find(db, tbname, { gid, [onceAMonth]: { $gte: start, $lt: end } })
}

/** Of two who save at the same moment the later one is asked, too: he waits until the other's is stored. */
export async function askBeforeSecond(
  tx: Database,
  voucher: Voucher,
  { record, agreed = [] }: Save,
  { gid }: Clerk,
  before?: Doc,
) {
  const { tbname, title, columns, onceAMonth = '' } = voucher
  const time = record[onceAMonth] && timeOf(record[onceAMonth])
  const month = monthOf(time)
  if (!time || (before && monthOf(timeOf(before[onceAMonth])).start === month.start)) return
  await takeTurn(tx, tbname, gid)
  const others = (await ofMonth(tx, voucher, gid, time)).filter(
    ({ _id }) => _id !== before?._id && !agreed.includes(_id),
  )
  if (!others.length) return
  const number = columns.find(numberingOf)!.id
  const named = others.map((one) => `${title}${one[number] || one.names || ''}，共${plain(worthOf(one))}元`).join('、')
  const when = formatDate(month.start, 'YYYY-MM').data
  throw new Refusal(
    `${when}已有${named}。再存一份会重复计算，是否继续？`,
    409,
    others.map(({ _id }) => _id),
  )
}
