/**
 * When a user saves or deletes a voucher, the server tells him which vouchers of the same partner he should check, such
 * as a duplicate. It leaves out vouchers that he has no right to see.
 */
import {
  advancesInWords,
  TYPED_LINES,
  MOST_PAYMENTS_READ,
  openAdvances,
  SEEN_ADVANCES,
  settlingLinesOf,
  withoutSettled,
} from '#model/advances.ts'
import { toNumber } from '#model/amount.ts'
import { DAY } from '#model/clock.ts'
import { whichRecord, worthOf } from '#model/posting.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import { ofCompanies } from './lines.ts'
import { partnerOf, type Voucher } from './vouchers.ts'

interface Saved {
  recordAfter: Doc
  recordBefore?: Doc
  sent: Doc
}

export async function noteColleaguesOnSave(
  tx: Database,
  voucher: Voucher,
  clerk: Clerk,
  { recordAfter, recordBefore, sent }: Saved,
) {
  const sumAndPartner = (one?: Doc) => one && [toNumber(worthOf(one)), one[partnerOf(voucher)]].join()
  if (sumAndPartner(recordBefore) === sumAndPartner(recordAfter)) return []
  const twin = await twinOf(tx, voucher, clerk, recordAfter)
  return [
    ...(twin ? [`${twin.words}已录过，请核对是否重复${whichRecord(twin.record)}`] : []),
    ...(recordBefore
      ? await noteLaterSettlement(tx, voucher, clerk, recordBefore)
      : await noteAdvances(tx, voucher, clerk, recordAfter, sent)),
  ]
}

export async function noteColleaguesOnRemoval(tx: Database, voucher: Voucher, clerk: Clerk, record: Doc) {
  const twin = await twinOf(tx, voucher, clerk, record)
  return [
    ...(twin ? [`${twin.words}还在${whichRecord(twin.record)}`] : []),
    ...(await noteLaterSettlement(tx, voucher, clerk, record)),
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
  const ofPartner = { gid: record.gid, [partner]: record[partner], _id: { $ne: record._id }, ...filter }
  return find(tx, tbname, { $and: [ofPartner, rows] }, { pageSize })
}

/**
 * Finds a colleague's voucher with the same partner and sum within a week: it may be a duplicate. This leaves out
 * payments for debts or for delivered pieces, since the server refuses to pay these twice.
 */
async function twinOf(tx: Database, voucher: Voucher, clerk: Clerk, record: Doc) {
  const { withoutPartner, payMonthField, due, columns } = voucher
  const worth = toNumber(worthOf(record))
  if (withoutPartner || payMonthField || (due && record.type !== TYPED_LINES) || !worth) return undefined
  const time = toNumber(record.register_date)
  const [twin] = await vouchersWithPartner(tx, voucher, clerk, record, {
    register_date: { $gt: time - 7 * DAY, $lt: time + 7 * DAY },
    [record.dueAmount === undefined ? 'amount' : 'dueAmount']: { $in: [worth, String(worth)] },
    uid: { $ne: record.uid },
  })
  return twin && { record: twin, words: `${columns[0]!.title}和金额相同的一单${twin.nickname || '同事'}` }
}

const settlesMoney = ({ due }: Voucher) => due === 'dueAmount'

/** Names the partner's advances that a settlement's form has not shown: the user may have to deduct them. */
async function noteAdvances(
  tx: Database,
  voucher: Voucher,
  clerk: Clerk,
  recordAfter: Doc,
  sent: Doc,
): Promise<string[]> {
  if (!settlesMoney(voucher) || recordAfter.type === TYPED_LINES) return []
  const seenIds = [sent[SEEN_ADVANCES]].flat()
  const payments = await vouchersWithPartner(tx, voucher, clerk, recordAfter, {}, MOST_PAYMENTS_READ)
  const unseen = openAdvances(payments).filter(({ _id }) => !seenIds.includes(_id))
  const lines = { ...settlingLinesOf(unseen), ...ofCompanies(recordAfter.gid) }
  const settlingLines = unseen.length ? await find(tx, voucher.lineTable, lines) : []
  const unseenAdvances = withoutSettled(unseen, settlingLines)
  return unseenAdvances.length ? [`${advancesInWords(unseenAdvances, voucher.title)}，请核对是否已抵扣`] : []
}

/** A user who changes or deletes an advance is told of a later settlement, which may have deducted the advance. */
async function noteLaterSettlement(tx: Database, voucher: Voucher, clerk: Clerk, record: Doc): Promise<string[]> {
  if (!settlesMoney(voucher) || record.type !== TYPED_LINES) return []
  const since = { register_date: { $gt: toNumber(record.register_date) }, type: { $ne: TYPED_LINES } }
  const [settled] = await vouchersWithPartner(tx, voucher, clerk, record, since)
  return settled ? [`本单之后已结算过，可能抵扣了本单，请核对${whichRecord(settled)}`] : []
}
