/** Settling open items: one new receipt, payment or sheet for each counterparty, with a line for each item. */
import { plain, sum, toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import { leftOf } from '#model/open.ts'
import { pieceRate } from '#model/piece-rate.ts'
import { calling, placeOfIncomplete, worthOf } from '#model/posting.ts'
import { sumOfLines } from '#model/record-amounts.ts'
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
import { whoOwes, type Owing } from './owing.ts'
import { takeOut } from './removal.ts'

const numberColumns = ['inNumber', 'outNumber', 'serialNumber']

function blank(columns: Column[]): Doc {
  const stamps: Doc = { uid: da.uid, gid: da.gid, register_date: now(), up_time: now() }
  const fields = columns
    .filter(({ id }) => id !== '_id')
    .map(({ id, defaultVal }) => [id, stamps[id] ?? (defaultVal || '')])
  return Object.fromEntries(fields)
}

/** The record that settles these open items of one partner. `settles` names their table. */
export function settlementOf(fa: PageData, items: Doc[], settles: string): Doc {
  const [first, last] = [items[0]!, items.at(-1)!]
  const line = blank(fa.detail.tb_options!.columns)
  const detail = items.map((item) => {
    if (fa.isPieceWork) return { ...line, ...pieceRate(item) }
    const due = leftOf(item, 'dueAmount')
    return { ...line, productId: item, amount: due, unitPrice: due, tbname: settles }
  })
  const amount = sumOfLines(detail)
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

/**
 * Settlements without an answer, by what the user has confirmed. When he confirms the same again, the same record is
 * sent again: the server stores it once, and settles no more than he has seen.
 */
const unanswered = new WeakMap<PageData, Map<string, Doc>>()

const keyOf = (fa: PageData, confirmed: unknown) => JSON.stringify([fa.tbname, confirmed])

/** Resolves the stored record; nothing when it was refused, which the user has been told. */
async function settle(list: List, fa: PageData, confirmed: unknown, record: Doc) {
  if (fa.serialCodeInd === -1 && fa.headArr) {
    fa.serialCodeInd = fa.headArr[1].findIndex((id) => numberColumns.includes(id))
  }
  if (lacksAmount(record)) return undefined
  const [kept, key] = [unanswered.get(list.fa) ?? new Map<string, Doc>(), keyOf(fa, confirmed)]
  unanswered.set(list.fa, kept.set(key, record))
  const _id = await waitFor(setSave(fa, record), `正在标记 ${record.supplier ?? ''}`)
  kept.delete(key)
  return _id ? record : undefined
}

const unansweredBefore = (list: List, fa: PageData, confirmed: unknown) =>
  unanswered.get(list.fa)?.get(keyOf(fa, confirmed))

/** Names the item that has no amount, so that the user can leave it out. */
function lacksAmount({ detail }: Doc): boolean {
  const place = placeOfIncomplete(detail)
  if (place < 0) return false
  toast(`操作被取消，第${place + 1}项内容不完整${calling(detail[place].productId)}`)
  return true
}

async function tellDone(list: List, content: string, record: Doc) {
  if (await modal({ title: '提示', content, showCancel: false })) tellPage(list, record)
}

const tellPage = (list: List, record: Doc) => list.$emit('mainEvent', [-1, 'listEvent', record, ''])

const nameOf = (fa: PageData) => fa.tb_options!.tbname

const totalOf = (lines: Doc[]) => sum(...lines.map((line) => line.amount))

/** Tells the user of credits, which are below 0: the list's total has counted them, and the settlement has not. */
const creditsLeftOut = ({ supplier, amount, detail }: Doc) =>
  toNumber(amount) === totalOf(detail) ? '' : `\n${supplier}共${plain(amount)}元，小于0的没有计入`

/** Settles these items of one counterparty. After a refusal, too, the list loads anew: it was out of date. */
export async function batchListYes(list: List, fa: PageData, items: Doc[], seen: Doc = {}) {
  const confirmed = [items[0]!.supplier_fid, ...items.map((item) => [item._id, worthOf(item), item.rest])]
  const made = unansweredBefore(list, fa, confirmed) ?? { ...settlementOf(fa, items, list.fa.quote.tbname), ...seen }
  const record = await settle(list, fa, confirmed, made)
  await pullDownRefresh(list)
  if (record) await tellDone(list, `${nameOf(fa)}完成！${creditsLeftOut(record)}`, record)
}

/** What the user settles of a total by one answer: as many of its items as a page has. */
interface Round {
  open: OpenItems
  record: Doc
  /** How many items are open by now, and what is left of them. */
  count: number
  due: unknown
  /** What the list has shown as due. */
  shown: unknown
  /** What was paid ahead, in words. */
  ahead: string
}

async function roundFor(list: List, fa: PageData, total: Doc): Promise<Round | undefined> {
  const open = itemsBehind(list, total)
  const shown = total.dueAmount
  const { words: ahead, seen } = await advancesOf(fa, total._id)
  const begun = unansweredBefore(list, fa, open.seen)
  if (begun) return { open, record: begun, count: total.p_ids, due: shown, shown, ahead }
  const items = await open.find()
  if (!items.length) return undefined
  const record = { ...settlementOf(fa, items, list.fa.quote.tbname), ...seen }
  const all = items.length < list.fa.pageSize ? undefined : await open.all()
  const due = all ? all.dueAmount : totalOf(record.detail)
  return { open, record, count: all?.p_ids ?? items.length, due, shown, ahead }
}

/** The question names what will be booked, and beside it what else is open, or was on the list. */
function wordsFor({ record: { supplier, amount, detail }, count, due, shown, ahead }: Round): Owing {
  const isPart = count > detail.length
  const all = isPart ? `未结共${count}单 ${plain(due)}元` : ''
  const credits = toNumber(amount) === totalOf(detail) ? '' : '小于0的不计入'
  const before = toNumber(due) === toNumber(shown) ? '' : `列表上是${plain(shown)}元`
  const beside = [all, credits, before, ahead].filter(Boolean).join('，')
  return {
    name: isPart ? `${supplier} 本次${detail.length}单` : supplier,
    due: amount,
    beside: beside && `（${beside}）`,
  }
}

/**
 * Settles the open items behind each total, from the last to the first. Where more are open than are settled at a time,
 * the user is asked whether to go on.
 */
export async function batchListYes1(list: List, totals: Doc[], fa: PageData) {
  const name = nameOf(fa)
  let question = { content: `确定要标记这些订单为已${name}吗？`, confirmText: '确定标记', cancelText: '取消' }
  let record: Doc | undefined
  for (let next = totals; next.length;) {
    const found = await waitFor(Promise.all(next.map((total) => roundFor(list, fa, total))), '请稍候')
    for (const [place, total] of next.entries()) {
      if (found[place]) continue
      toast(`第${place + 1}项${total.supplier}操作失败！`)
      takeOut(list, total)
    }
    const rounds = found.filter((round) => round !== undefined)
    if (!rounds.length) break
    const content = `${question.content}\n${whoOwes(rounds.map(wordsFor))}`
    if (!(await modal({ title: '提示', ...question, content }))) break
    const left: Doc[] = []
    let done = 0
    let notes = ''
    for (const { open, record: made } of rounds.reverse()) {
      const settled = await settle(list, fa, open.seen, made)
      const card = await open.updateCard(settled?.detail)
      if (!settled) continue
      record = settled
      notes += creditsLeftOut(settled)
      done++
      if (card) left.unshift(card)
    }
    void fillUp(list)
    const undone = next.length - done
    const said = (undone ? `${name}完成${done}项，${undone}项未完成！` : `${name}完成！`) + notes
    if (!left.length) return tellDone(list, said, record ?? {})
    next = left
    question = { content: `${said}\n还有未结的，是否继续？`, confirmText: '继续标记', cancelText: '完成' }
  }
  if (record) tellPage(list, record)
}
