/** A second pay run for a month may pay people twice: the server asks its user before it stores it. */
import { plain } from '#model/amount.ts'
import { monthOf } from '#model/attendance.ts'
import { formatDate, timeOf } from '#model/dates.ts'
import { grouped } from '#model/grouped.ts'
import { listed } from '#model/listed.ts'
import { numberingOf } from '#model/numbers.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { Save } from '#model/voucher.ts'
import { find, Refusal, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import type { Line } from './lines.ts'
import { waitForTurn } from './turn.ts'
import type { Voucher } from './vouchers.ts'

export function payRunsOfMonth(
  db: Database,
  { tbname, payMonthField = '' }: Voucher,
  gid: string,
  time: number,
): Promise<Doc[]> {
  const { start, end } = monthOf(time)
  return find(db, tbname, { gid, [payMonthField]: { $gte: start, $lt: end } })
}

/** Of two users who save at the same moment, the later one waits until the other's run is stored, and is asked. */
export async function askBeforeSecondPayRun(
  tx: Database,
  voucher: Voucher,
  { record, agreed = [] }: Save,
  { gid }: Clerk,
  lines: Line[],
  before?: Doc,
) {
  const { tbname, title, columns, payMonthField = '' } = voucher
  const time = record[payMonthField] && timeOf(record[payMonthField])
  const month = monthOf(time)
  const isStored = Boolean(before) && monthOf(timeOf(before![payMonthField])).start === month.start
  // if this run is stored for the month already, only the people whom the user has added may be paid twice
  const added = isStored ? lines.filter(({ stored }) => !stored) : lines
  if (!time || (isStored && !added.length)) return
  await waitForTurn(tx, tbname, gid)
  const known = new Set([before?._id, ...agreed])
  const others = (await payRunsOfMonth(tx, voucher, gid, time)).filter(({ _id }) => !known.has(_id))
  const { again, names } = await paidTwice(tx, voucher, gid, others, added, isStored)
  if (!again.length) return
  const number = columns.find(numberingOf)!.id
  const named = again.map((one) => `${title}${one[number] || one.names || ''}，共${plain(worthOf(one))}元`).join('、')
  const when = formatDate(month.start, 'YYYY-MM').data
  throw new Refusal(
    `${when}已有${named}。再存一份会重复计算${names}，是否继续？`,
    409,
    again.map(({ _id }) => _id),
  )
}

/** Finds the other runs that pay people of these lines, and who they are. A run that lists no people may pay anyone. */
async function paidTwice(
  tx: Database,
  { lineTable }: Voucher,
  gid: string,
  others: Doc[],
  lines: Line[],
  isStored: boolean,
) {
  const sids = others.map(({ _id }) => _id)
  const fields = ['sid', 'productId', 'name']
  const theirs = sids.length ? await find(tx, lineTable, { gid, sid: { $in: sids } }, { fields }) : []
  const named = grouped(
    theirs.filter(({ productId }) => productId),
    ({ sid }) => sid,
  )
  const people = (sid: string) => named.get(sid) ?? []
  const own = new Map(lines.flatMap(({ itemId, sent }) => (itemId ? [[itemId, sent.name]] : [])))
  const again = others.filter(({ _id }) => {
    const known = people(_id)
    return known.some(({ productId }) => own.has(productId)) || (!isStored && !(known.length && own.size))
  })
  const counted = new Map(again.flatMap(({ _id }) => people(_id)).map(({ productId, name }) => [productId, name]))
  const twice = [...own].filter(([id]) => counted.has(id))
  const isAll = !isStored && twice.length === own.size && twice.length === counted.size
  return {
    again,
    names: isAll ? '' : listed(twice.map(([id, name]) => name || counted.get(id) || '').filter(Boolean), '人'),
  }
}
