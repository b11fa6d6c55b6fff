/** Settling open items: one new receipt, payment or sheet for each counterparty, with a line for each item. */
import { now } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import { rowsOf } from '#app/common/fun/request.ts'
import { setSave } from '#app/common/fun/setSave.ts'
import { hideLoading, loading, modal, toast } from '#app/kit/dialogs.ts'
import { pieceRate } from '#model/piece-rate.ts'
import type { List } from './list.ts'
import { getCount, pullDownRefresh } from './loads.ts'
import { takeOut } from './removal.ts'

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
  const line = blank(fa.detail.tb_options.columns)
  const detail = items.map((item) =>
    fa.isPieceWork
      ? { ...line, ...pieceRate(item) }
      : { ...line, productId: item, amount: item.dueAmount, unitPrice: item.dueAmount, tbname: settles },
  )
  const amounts = detail.map(({ amount }) => Number(amount)).filter((amount) => amount > 0)
  const amount = Number(amounts.reduce((sum, one) => sum + one, 0).toPrecision(15))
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

/** Resolves the stored record; nothing when it was refused, which the user has been told. */
async function settle(list: List, fa: PageData, items: Doc[]): Promise<Doc | undefined> {
  if (fa.serialCodeInd === -1 && fa.headArr) {
    fa.serialCodeInd = fa.headArr[1].findIndex((id) => numberColumns.includes(id))
  }
  const record = settlementOf(fa, items, list.fa.quote.tbname)
  loading(`正在标记 ${record.supplier ?? ''}`)
  try {
    return (await setSave(fa, record)) ? record : undefined
  } finally {
    hideLoading()
  }
}

/** Says how it went; the page hears of it once the user has read that. */
async function finish(list: List, content: string, record: Doc) {
  if (await modal({ title: '提示', content, showCancel: false })) list.$emit('mainEvent', [-1, 'listEvent', record, ''])
}

const nameOf = (fa: PageData) => fa.tb_options!.tbname

/** Settles the given items of one counterparty. */
export async function batchListYes(list: List, fa: PageData, items: Doc[]) {
  const record = await settle(list, fa, items)
  if (!record) return
  await pullDownRefresh(list)
  await finish(list, `${nameOf(fa)}完成！`, record)
}

/** Settles the open items of each counterparty, from the last to the first; what is refused stays in the list. */
export async function batchListYes1(list: List, totals: Doc[], fa: PageData) {
  const { quote, pageSize } = list.fa
  let record: Doc = {}
  let done = 0
  for (const [place, total] of [...totals.entries()].reverse()) {
    const items = await rowsOf({
      tbname: quote.tbname,
      matchObj: { used: { $ne: 1 }, supplier_fid: total._id, gid: da.gid },
      projectObj: { f_ids: 0 },
      pageSize,
    })
    const settled = items.length ? await settle(list, fa, items) : undefined
    if (!items.length) toast(`第${place + 1}项${total.supplier}操作失败！`)
    if (!settled) continue
    record = settled
    done++
    takeOut(list, total)
  }
  void getCount(list)
  const name = nameOf(fa)
  const left = totals.length - done
  await finish(list, left ? `${name}完成${done}项，${left}项未完成！` : `${name}完成！`, record)
}
