/**
 * The user settles open deliveries by a new receipt or payment. In the same way he records delivered goods as the piece
 * work of a worker.
 */
import { plain, sum, toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import { leftOf } from '#model/open-records.ts'
import { pieceRate } from '#model/piece-rate.ts'
import { whichRecord, placeOfIncomplete, worthOf } from '#model/posting.ts'
import { sumOfPositiveLines } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { setSave } from '#app/common/record/setSave.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { advancesOf } from './advances.ts'
import type { List } from './list.ts'
import { fillUp, pullDownRefresh } from './loads.ts'
import { itemsBehind, type OpenItems } from './open-items.ts'
import { partnerSums, type PartnerSum } from './partner-sums.ts'
import { takeOut } from './removal.ts'

const numberColumns = ['inNumber', 'outNumber', 'serialNumber']

function blank(columns: Column[]): Doc {
  const stamps: Doc = { uid: da.uid, gid: da.gid, register_date: now(), up_time: now() }
  const fields = columns
    .filter(({ id }) => id !== '_id')
    .map(({ id, defaultVal }) => [id, stamps[id] ?? (defaultVal || '')])
  return Object.fromEntries(fields)
}

export function settlementOf(fa: PageData, items: Doc[], itemsTable: string): Doc {
  const [first, last] = [items[0]!, items.at(-1)!]
  const line = blank(fa.detail.tb_options!.columns)
  const detail = items.map((item) => {
    if (fa.isPieceWork) return { ...line, ...pieceRate(item) }
    const due = leftOf(item, 'dueAmount')
    return { ...line, productId: item, amount: due, unitPrice: due, tbname: itemsTable }
  })
  const amount = sumOfPositiveLines(detail)
  return {
    ...blank(fa.tb_options!.columns),
    supplier: first.supplier,
    supplier_fid: first.supplier_fid,
    names: `${first.supplier}${formatDate(last.register_date, 'YY-MM-DD').data}`,
    startDate: last.register_date,
    endDate: first.register_date,
    amount,
    dueAmount: amount,
    detail,
  }
}

/** Settlements whose answer was lost. If the user confirms the same again, the same record is sent, and stored once. */
const unansweredRecords = new WeakMap<PageData, Map<string, Doc>>()

const keyOf = (fa: PageData, confirmed: unknown) => JSON.stringify([fa.tbname, confirmed])

/** Returns undefined if the record was refused. The user has then been told. */
async function storeSettlement(list: List, fa: PageData, confirmed: unknown, record: Doc) {
  if (fa.serialCodeInd === -1 && fa.headArr) {
    fa.serialCodeInd = fa.headArr[1].findIndex((id) => numberColumns.includes(id))
  }
  if (refuseWithoutAmount(record)) return undefined
  const [sentRecords, key] = [unansweredRecords.get(list.fa) ?? new Map<string, Doc>(), keyOf(fa, confirmed)]
  unansweredRecords.set(list.fa, sentRecords.set(key, record))
  const _id = await waitFor(setSave(fa, record), `正在标记 ${record.supplier ?? ''}`)
  sentRecords.delete(key)
  return _id ? record : undefined
}

const findUnanswered = (list: List, fa: PageData, confirmed: unknown) =>
  unansweredRecords.get(list.fa)?.get(keyOf(fa, confirmed))

/** Tells the user which item has no amount, so that he can leave it out. */
function refuseWithoutAmount({ detail }: Doc): boolean {
  const place = placeOfIncomplete(detail)
  if (place < 0) return false
  toast(`操作被取消，第${place + 1}项内容不完整${whichRecord(detail[place].productId)}`)
  return true
}

async function tellDone(list: List, content: string, record: Doc) {
  if (await modal({ title: '提示', content, showCancel: false })) tellPage(list, record)
}

const tellPage = (list: List, record: Doc) => list.$emit('mainEvent', [-1, 'listEvent', record, ''])

const nameOf = (fa: PageData) => fa.tb_options!.tbname

const totalOf = (lines: Doc[]) => sum(...lines.map((line) => line.amount))

/** The settlement leaves out amounts below 0, but the list has counted them: the user reads why the sums differ. */
const creditsLeftOut = ({ supplier, amount, detail }: Doc) =>
  toNumber(amount) === totalOf(detail) ? '' : `\n${supplier}共${plain(amount)}元，小于0的没有计入`

/** Settles the items that the user has confirmed, and loads the list anew, also after a refusal: it may be outdated. */
export async function batchListYes(list: List, fa: PageData, items: Doc[], seenAdvances: Doc = {}) {
  const confirmed = [items[0]!.supplier_fid, ...items.map((item) => [item._id, worthOf(item), item.rest])]
  const recordToSend = findUnanswered(list, fa, confirmed) ?? {
    ...settlementOf(fa, items, list.fa.quote.tbname),
    ...seenAdvances,
  }
  const record = await storeSettlement(list, fa, confirmed, recordToSend)
  await pullDownRefresh(list)
  if (record) await tellDone(list, `${nameOf(fa)}完成！${creditsLeftOut(record)}`, record)
}

/** What is settled with one partner when the user confirms: at most as many open items as a page holds. */
interface Round {
  openItems: OpenItems
  record: Doc
  openCount: number
  openSum?: unknown
  sumOnList?: unknown
  advances: string
}

async function roundFor(list: List, fa: PageData, total: Doc): Promise<Round | undefined> {
  const openItems = itemsBehind(list, total)
  const sumOnList = total.dueAmount
  const { words: advances, seen: seenAdvances } = await advancesOf(fa, total._id)
  const unansweredRecord = findUnanswered(list, fa, openItems.confirmed)
  if (unansweredRecord)
    return { openItems, record: unansweredRecord, openCount: total.p_ids, openSum: sumOnList, sumOnList, advances }
  const items = await openItems.firstItems()
  if (!items.length) return undefined
  const record = { ...settlementOf(fa, items, list.fa.quote.tbname), ...seenAdvances }
  const all = items.length < list.fa.pageSize ? undefined : await openItems.currentTotal()
  const openSum = all ? all.dueAmount : totalOf(record.detail)
  return { openItems, record, openCount: all?.p_ids ?? items.length, openSum, sumOnList, advances }
}

/** For example "甲 本次10单 55元（未结共12单 78元，列表上是77元）": what will be settled, and what else is open. */
export function wordsFor({
  record: { supplier, amount, detail },
  openCount,
  openSum,
  sumOnList,
  advances,
}: Omit<Round, 'openItems'>): PartnerSum {
  const isPart = openCount > detail.length
  const all = isPart ? `未结共${openCount}单 ${plain(openSum)}元` : ''
  const credits = toNumber(amount) === totalOf(detail) ? '' : '小于0的不计入'
  const change = toNumber(openSum) === toNumber(sumOnList) ? '' : `列表上是${plain(sumOnList)}元`
  const remark = [all, credits, change, advances].filter(Boolean).join('，')
  return {
    name: isPart ? `${supplier} 本次${detail.length}单` : supplier,
    due: amount,
    remark: remark && `（${remark}）`,
  }
}

/** Settles with the ticked partners. If one has more open items than a page holds, asks whether to go on. */
export async function batchListYes1(list: List, totals: Doc[], fa: PageData) {
  const name = nameOf(fa)
  let question = { content: `确定要标记这些订单为已${name}吗？`, confirmText: '确定标记', cancelText: '取消' }
  let record: Doc | undefined
  for (let next = totals; next.length;) {
    const foundRounds = await waitFor(Promise.all(next.map((total) => roundFor(list, fa, total))), '请稍候')
    for (const [place, total] of next.entries()) {
      if (foundRounds[place]) continue
      toast(`第${place + 1}项${total.supplier}操作失败！`)
      takeOut(list, total)
    }
    const rounds = foundRounds.filter((round) => round !== undefined)
    if (!rounds.length) break
    const content = `${question.content}\n${partnerSums(rounds.map(wordsFor))}`
    if (!(await modal({ title: '提示', ...question, content }))) break
    const remainingTotals: Doc[] = []
    let settledCount = 0
    let notes = ''
    for (const { openItems, record: recordToSend } of rounds.reverse()) {
      const settled = await storeSettlement(list, fa, openItems.confirmed, recordToSend)
      const card = await openItems.updateCard(settled?.detail)
      if (!settled) continue
      record = settled
      notes += creditsLeftOut(settled)
      settledCount++
      if (card) remainingTotals.unshift(card)
    }
    void fillUp(list)
    const failedCount = next.length - settledCount
    const outcome = (failedCount ? `${name}完成${settledCount}项，${failedCount}项未完成！` : `${name}完成！`) + notes
    if (!remainingTotals.length) return tellDone(list, outcome, record ?? {})
    next = remainingTotals
    question = { content: `${outcome}\n还有未结的，是否继续？`, confirmText: '继续标记', cancelText: '完成' }
  }
  if (record) tellPage(list, record)
}
