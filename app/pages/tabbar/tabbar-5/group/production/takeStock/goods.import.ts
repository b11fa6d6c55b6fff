/** On the page for taking stock the user adds new articles from a spreadsheet. Known articles do not change. */
import { now } from '#model/clock.ts'
import { listed } from '#model/listed.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { allRows } from '#app/common/request/all.ts'
import { zuvData } from '#app/common/request/request.ts'
import { modal, toast, waitFor, type Say } from '#app/kit/dialogs.ts'
import {
  isGoodsList,
  namesIn,
  newGoods,
  namelessWarning,
  repeatWarning,
  unreadStockWarning,
  unknownTitles,
} from './goods.calc.ts'

const NAMES_PER_REQUEST = 100

/**
 * Returns the new articles: all are stored, or none. A known name with a new size or colour is a new article. Returns
 * undefined after a failure. Even then the server may have stored the articles, because its answer can get lost.
 */
export async function importGoods(tbname: string, rows: Doc[]): Promise<Doc[] | undefined> {
  if (!(da.groupInfo && da.groupInfo.fullname)) return importNothing('操作取消，获取公司信息失败')
  if (!isGoodsList(rows))
    return importNothing('操作取消，没有读到商品。表头请写：名称、描述、尺寸、厚度、单位、采购价、销售价、存量')
  const ignored = unknownTitles(rows)
  const content = `商品没有这些列，不会导入：${listed(ignored, '列')}`
  if (ignored.length && !(await modal({ title: '提示', content, confirmText: '继续导入' }))) return []
  return waitFor((say) => addNew(tbname, rows, say), '正在处理...').catch(() => undefined)
}

async function addNew(tbname: string, rows: Doc[], say: Say): Promise<Doc[]> {
  const { uid, gid } = da
  const nameless = namelessWarning(rows)
  const knownArticles = await articlesOfSameNames(tbname, rows, gid)
  const newArticles = newGoods(rows, knownArticles, { now: now(), uid, gid })
  if (!newArticles.length) return importNothing(['没有新的商品', nameless].join('\n'))
  say(`正在处理 ${newArticles.length} 条`)
  const { ids } = await zuvData({ datar: { tbname, contentObj: newArticles, M_action: 'TianJia' }, typed: true })
  toast('操作完成', 'success')
  const warnings = [nameless, repeatWarning(rows, knownArticles), unreadStockWarning(rows, knownArticles)]
  for (const warning of warnings) if (warning) toast(warning)
  return newArticles.map((goods, place) => ({ ...goods, _id: ids[place] }))
}

const importNothing = (text: string): Doc[] => {
  toast(text)
  return []
}

async function articlesOfSameNames(tbname: string, rows: Doc[], gid: string): Promise<Doc[]> {
  const names = namesIn(rows)
  const found: Doc[] = []
  for (let from = 0; from < names.length; from += NAMES_PER_REQUEST) {
    // stored names may be texts or numbers
    const some = names
      .slice(from, from + NAMES_PER_REQUEST)
      .flatMap((name) => [String(name), ...(Number(name) ? [Number(name)] : [])])
    found.push(...(await allRows({ tbname, matchObj: { name: { $in: some }, gid } })))
  }
  return found
}
