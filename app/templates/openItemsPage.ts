import { FIRST_LINE } from '#model/cards.ts'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import { com } from '#app/common/data/com.ts'
import type { PageData } from '#app/common/data/com.ts'
import { endTicking } from '#app/components/cards/choosing.ts'
import { advancesOf } from '#app/components/list-master/advances.ts'
import { partnerSums } from '#app/components/list-master/partner-sums.ts'
import { settlementOf, wordsFor } from '#app/components/list-master/settlement.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { confirmTool } from '#app/common/page/rights.ts'
import { modal, toast, waitBriefly } from '#app/kit/dialogs.ts'
import { choicePage } from './choicePage.ts'
import type { Choosing } from './choicePage.ts'

export interface OpenItemsSettings {
  title: string
  /** The user can also export, print and share the sums. A label then explains the number of deliveries in each sum. */
  canShareSums?: boolean
}

/** The user ticks unpaid deliveries of one partner, or the sums of several partners, and records them as paid. */
export const openItemsPage = (table: TableData, { title, canShareSums = false }: OpenItemsSettings) =>
  choicePage(table, {
    title,
    tools: () => (canShareSums ? { ...sharingTools(), ...confirmTool(false) } : confirmTool(false)),
    start(fa) {
      if (isSummed(fa)) labelSums(fa, canShareSums)
    },
    choose: settle,
  })

/** True if each row is the sum of one partner. Visitors with a link see these, too, but no single deliveries. */
const isSummed = (fa: PageData) => ['NoEndId', 'shareId'].includes(fa.opid)

function sharingTools() {
  const { excelout, save, print, share } = deepCopy(com.tool) as PageData['tool']
  return { excelout: excelout!, save: save!, print: print!, share: share! }
}

function labelSums({ tb_options }: PageData, isCountLabelled: boolean) {
  const lines: [colname: string, label: string, isLabelled?: boolean][] = [
    ['dueAmount', '未结总额'],
    ['p_ids', '未结单数', isCountLabelled],
    ['startDate', '开始'],
    ['endDate', '截至'],
    ['up_time', '统计时间'],
  ]
  for (const [place, [colname, cnColName, checked = true]] of lines.entries()) {
    Object.assign(tb_options!.listMode[FIRST_LINE + place]!, { colname, cnColName, checked })
  }
}

async function settle(this: Choosing, command: string, fa: PageData) {
  const rows = this.chosenRows()
  if (!rows) return
  // the user only adds a receipt or a payment: he needs no right to change the deliveries
  if (!fa.permission.add) return toast('权限不足')
  const list = this.master()
  endTicking(fa)
  if (isSummed(fa)) return list.batchListYes1(rows.length, command, rows, fa, {})
  const [{ supplier_fid }] = rows as [Doc]
  // what the partner has paid in advance; if the request fails, the user is told, and nothing is settled
  const advances = await waitBriefly(advancesOf(fa, supplier_fid)).catch(() => undefined)
  if (!advances) return
  const { words, seen: seenAdvances } = advances
  const record = settlementOf(fa, rows, fa.quote.tbname)
  const owing = partnerSums([wordsFor({ record, openCount: rows.length, advances: words })])
  const content = `确定要标记这些订单为已${fa.tb_options!.tbname}吗？\n${owing}`
  if (await modal({ title: '提示', content, confirmText: '确定标记' }))
    await list.batchListYes(-1, command, '', fa, seenAdvances, rows)
}
