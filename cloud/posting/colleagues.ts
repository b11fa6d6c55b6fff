/** After a save or a deletion the user reads which vouchers of colleagues may be wrong now, if he may see them. */
import { advancesInWords, TYPED_LINES, MOST_PAYMENTS_READ, openAdvances, SEEN_ADVANCES } from '#model/advances.ts'
import { toNumber } from '#model/amount.ts'
import { DAY } from '#model/clock.ts'
import { whichRecord, worthOf } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import { partnerOf, type Voucher } from './vouchers.ts'

interface Saved {
  after: Doc
  before?: Doc
  sent: Doc
}

export async function noteColleaguesOnSave(
  tx: Database,
  voucher: Voucher,
  clerk: Clerk,
  { after, before, sent }: Saved,
) {
  const sumAndPartner = (one?: Doc) => one && [toNumber(worthOf(one)), one[partnerOf(voucher)]].join()
  if (sumAndPartner(before) === sumAndPartner(after)) return []
  const twin = await twinOf(tx, voucher, clerk, after)
  return [
    ...(twin ? [`${twin.words}已录过，请核对是否重复${whichRecord(twin.record)}`] : []),
    ...(before ? await settledSince(tx, voucher, clerk, before) : await paidAhead(tx, voucher, clerk, after, sent)),
  ]
}

export async function noteColleaguesOnRemoval(tx: Database, voucher: Voucher, clerk: Clerk, record: Doc) {
  const twin = await twinOf(tx, voucher, clerk, record)
  return [
    ...(twin ? [`${twin.words}还在${whichRecord(twin.record)}`] : []),
    ...(await settledSince(tx, voucher, clerk, record)),
  ]
}

async function vouchersWithPartner(
  tx: Database,
  voucher: Voucher,
  clerk: Clerk,
  record: Doc,
  filter: Filter,
  pageSize = 1,
) {
  const { tbname } = voucher
  const rows = await clerk.sees(tbname)
  const partner = partnerOf(voucher)
  if (!rows || !record[partner]) return []
  const own = { gid: record.gid, [partner]: record[partner], _id: { $ne: record._id }, ...filter }
  return find(tx, tbname, { $and: [own, rows] }, { pageSize })
}

/** The same invoice, if a colleague has entered it this week. A settlement has none: it names what it pays. */
async function twinOf(tx: Database, voucher: Voucher, clerk: Clerk, record: Doc) {
  const { withoutPartner, payMonthField, due, columns } = voucher
  const worth = toNumber(worthOf(record))
  if (withoutPartner || payMonthField || (due && record.type !== TYPED_LINES) || !worth) return undefined
  const made = toNumber(record.register_date)
  const [twin] = await vouchersWithPartner(tx, voucher, clerk, record, {
    register_date: { $gt: made - 7 * DAY, $lt: made + 7 * DAY },
    [record.dueAmount === undefined ? 'amount' : 'dueAmount']: { $in: [worth, String(worth)] },
    uid: { $ne: record.uid },
  })
  return twin && { record: twin, words: `${columns[0]!.title}和金额相同的一单${twin.nickname || '同事'}` }
}

const settlesMoney = ({ due }: Voucher) => due === 'dueAmount'

/** A user who settles a partner's debts reads of advances that his form has not shown: he may have to deduct them. */
async function paidAhead(tx: Database, voucher: Voucher, clerk: Clerk, after: Doc, sent: Doc): Promise<string[]> {
  if (!settlesMoney(voucher) || after.type === TYPED_LINES) return []
  const seen = [sent[SEEN_ADVANCES]].flat()
  const ahead = openAdvances(await vouchersWithPartner(tx, voucher, clerk, after, {}, MOST_PAYMENTS_READ)).filter(
    ({ _id }) => !seen.includes(_id),
  )
  return ahead.length ? [`${advancesInWords(ahead, voucher.title)}，请核对是否已抵扣`] : []
}

/** The user has changed or deleted an advance that a colleague may have counted when he settled with the partner. */
async function settledSince(tx: Database, voucher: Voucher, clerk: Clerk, record: Doc): Promise<string[]> {
  if (!settlesMoney(voucher) || record.type !== TYPED_LINES) return []
  const since = { register_date: { $gt: toNumber(record.register_date) }, type: { $ne: TYPED_LINES } }
  const [settled] = await vouchersWithPartner(tx, voucher, clerk, record, since)
  return settled ? [`本单之后已结算过，可能抵扣了本单，请核对${whichRecord(settled)}`] : []
}
