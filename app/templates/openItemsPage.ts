import { money, plain } from '#model/amount.ts'
import { leftOf } from '#model/open.ts'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import { com } from '#app/common/data/com.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { confirmTool } from '#app/common/page/rights.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import { choicePage } from './choicePage.ts'
import type { Choosing } from './choicePage.ts'

export interface OpenItemsSettings {
  title: string
  /** The sums can also be exported, printed and shared, and their count has a label. */
  handsOn?: boolean
}

/** Goods records that no receipt or payment has settled: summed for each counterparty, or those of one. */
export const openItemsPage = (table: TableData, { title, handsOn = false }: OpenItemsSettings) =>
  choicePage(table, {
    title,
    tools: () => (handsOn ? { ...handingOn(), ...confirmTool(false) } : confirmTool(false)),
    start(fa) {
      if (isSummed(fa)) labelSums(fa, handsOn)
    },
    choose: settle,
  })

/** Shared are only the sums. */
const isSummed = (fa: PageData) => ['NoEndId', 'shareId'].includes(fa.opid)

function handingOn() {
  const { excelout, save, print, share } = deepCopy(com.tool) as PageData['tool']
  return { excelout: excelout!, save: save!, print: print!, share: share! }
}

function labelSums({ tb_options }: PageData, isCountLabelled: boolean) {
  const lines: [colname: string, label: string, isLabelled?: boolean][] = [
    ['dueAmount', '未结总额'],
    ['p_ids', '未结单数', isCountLabelled],
    ['startDate', '开始'],
    ['endDate', '截至'],
  ]
  for (const [place, [colname, cnColName, checked = true]] of lines.entries()) {
    Object.assign(tb_options!.listMode[place + 4]!, { colname, cnColName, checked })
  }
}

const NAMED = 5

/** Each partner with his sum, and the sum of all. */
function whoOwes(rows: Doc[]): string {
  const partners = new Map<unknown, { name: string; due: number }>()
  for (const row of rows) {
    const { _id, supplier, supplier_fid = _id } = row
    const known = partners.get(supplier_fid)?.due
    partners.set(supplier_fid, { name: supplier || '没有名称', due: money(known, leftOf(row, 'dueAmount')) })
  }
  const all = [...partners.values()]
  const lines = all.slice(0, NAMED).map(({ name, due }) => `${name} ${plain(due)}元`)
  const total = plain(money(...all.map(({ due }) => due)))
  if (all.length > NAMED) lines.push('……')
  if (all.length > 1) lines.push(`共${all.length}家 ${total}元`)
  return lines.join('\n')
}

/** Makes receipts or payments of the ticked rows: one for each counterparty. */
async function settle(this: Choosing, command: string, fa: PageData) {
  const rows = this.take()
  if (!rows) return
  // a new record, and marks on those that it settles
  if (!fa.permission.edit || !fa.permission.add) return toast('权限不足')
  const content = `确定要标记这些订单为已${fa.tb_options!.tbname}吗？\n${whoOwes(rows)}`
  const isSure = await modal({ title: '提示', content, confirmText: '确定标记' })
  fa.config.rightIcon = 'search'
  if (!isSure) return
  const list = this.master()
  if (isSummed(fa)) await list.batchListYes1(rows.length, command, rows, fa, {})
  else await list.batchListYes(-1, command, '', fa, {}, rows)
}
