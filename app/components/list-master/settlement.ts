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
import type { List } from './list.ts'
import { fillUp, pullDownRefresh } from './loads.ts'
import { itemsBehind } from './open-items.ts'

const numberColumns = ['inNumber', 'outNumber', 'serialNumber']

/** A new record of these columns, with its defaults. */
function blank(columns: Column[]): Doc {
  const stamps: Doc = { uid: da.uid, gid: da.gid, register_date: now(), up_time: now() }
  const fields = columns
    .filter(({ id }) => id !== '_id')
    .map(({ id, defaultVal }) => [id, stamps[id] ?? (defaultVal || '')])
  return Object.fromEntries(fields)
}

/** `settles` names the table of the items. */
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
 * Settlements whose answer never came, by what the user has confirmed. When he confirms the same again, the same record
 * goes out again, so that nothing more is settled than he has seen.
 */
const unanswered = new WeakMap<PageData, Map<string, Doc>>()

/** Resolves the stored record; nothing when it was refused, which the user has been told. */
async function settle(list: List, fa: PageData, confirmed: unknown, make: () => Promise<Doc | undefined> | Doc) {
  if (fa.serialCodeInd === -1 && fa.headArr) {
    fa.serialCodeInd = fa.headArr[1].findIndex((id) => numberColumns.includes(id))
  }
  const kept = unanswered.get(list.fa) ?? new Map<string, Doc>()
  unanswered.set(list.fa, kept)
  const key = JSON.stringify([fa.tbname, confirmed])
  const record = kept.get(key) ?? (await make())
  if (!record || lacksAmount(record)) return undefined
  kept.set(key, record)
  const _id = await waitFor(setSave(fa, record), `正在标记 ${record.supplier ?? ''}`)
  kept.delete(key)
  return _id ? record : undefined
}

/** Somebody who has ticked a whole counterparty finds the item by its number, and leaves it out. */
function lacksAmount({ detail }: Doc): boolean {
  const place = placeOfIncomplete(detail)
  if (place < 0) return false
  toast(`操作被取消，第${place + 1}项内容不完整${calling(detail[place].productId)}`)
  return true
}

/** Says how it went; the page hears of it once the user has read that. */
async function finish(list: List, content: string, record: Doc) {
  if (await modal({ title: '提示', content, showCancel: false })) list.$emit('mainEvent', [-1, 'listEvent', record, ''])
}

const nameOf = (fa: PageData) => fa.tb_options!.tbname

/** The list's total has counted a credit; the settlement's sum does not. */
const leftOut = ({ supplier, amount, detail }: Doc) =>
  toNumber(amount) === sum(...detail.map((line: Doc) => line.amount))
    ? ''
    : `\n${supplier}共${plain(amount)}元，小于0的没有计入`

/** Settles the given items of one counterparty. What was refused is no longer as the list has shown it. */
export async function batchListYes(list: List, fa: PageData, items: Doc[]) {
  const confirmed = [items[0]!.supplier_fid, ...items.map((item) => [item._id, worthOf(item)])]
  const record = await settle(list, fa, confirmed, () => settlementOf(fa, items, list.fa.quote.tbname))
  await pullDownRefresh(list)
  if (record) await finish(list, `${nameOf(fa)}完成！${leftOut(record)}`, record)
}

/**
 * Settles the open items behind each total, from the last to the first and as many of each as a page has. What is left
 * of a total stays in the list.
 */
export async function batchListYes1(list: List, totals: Doc[], fa: PageData) {
  let record: Doc = {}
  let done = 0
  let notes = ''
  for (const [place, total] of [...totals.entries()].reverse()) {
    const open = itemsBehind(list, total)
    const settled = await settle(list, fa, open.seen, async () => {
      const items = await open.find()
      if (!items.length) return void toast(`第${place + 1}项${total.supplier}操作失败！`)
      if (await open.areAsShown(items)) return settlementOf(fa, items, list.fa.quote.tbname)
      return void toast(`${total.supplier}的未结总额已变，请核对后再确定`)
    })
    await open.showTrue(settled?.detail)
    if (!settled) continue
    record = settled
    notes += leftOut(settled)
    done++
  }
  void fillUp(list)
  const name = nameOf(fa)
  const left = totals.length - done
  await finish(list, (left ? `${name}完成${done}项，${left}项未完成！` : `${name}完成！`) + notes, record)
}
