/** Takes the articles of a spreadsheet into the goods catalogue. */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf, setOldData1 } from '#app/common/fun/request.ts'
import { hideLoading, loading, toast } from '#app/kit/dialogs.ts'
import { isGoodsList, newGoods } from './goods.calc.ts'

/** So many names are looked up at a time. */
const AT_A_TIME = 100
const PAGE = 500

/** Resolves the new articles; those that the company has are left as they are, so that a cut-off import can go on. */
export async function importGoods(tbname: string, rows: Doc[]): Promise<Doc[]> {
  if (!(da.groupInfo && da.groupInfo.fullname)) return refuse('操作取消，获取公司信息失败')
  if (!isGoodsList(rows)) return refuse('操作取消，第一行没有名称、尺寸或克重')
  const { uid, gid } = da
  loading('正在处理...')
  const made: Doc[] = []
  try {
    const wanted = newGoods(rows, await known(tbname, rows, gid), { now: now(), uid, gid })
    for (const [place, contentObj] of wanted.entries()) {
      loading(`正在处理第 ${place + 1} 条`)
      const reply = await setOldData1({ datar: { tbname, contentObj, M_action: 'TianJia' } })
      if (!reply) return made
      made.push({ ...contentObj, _id: reply.id })
    }
    if (made.length) toast('操作完成', 'success')
    else toast('没有新的商品')
  } catch {
    // the failed call has said so; what was stored before it stays
  } finally {
    hideLoading()
  }
  return made
}

const refuse = (text: string): Doc[] => {
  toast(text)
  return []
}

async function known(tbname: string, rows: Doc[], gid: string): Promise<Doc[]> {
  const names = [...new Set(rows.map((row) => row['名称']).filter(Boolean))]
  const found: Doc[] = []
  for (let from = 0; from < names.length; from += AT_A_TIME) {
    // a name is stored as it was typed: as a text, or as a number
    const some = names
      .slice(from, from + AT_A_TIME)
      .flatMap((name) => [String(name), ...(Number(name) ? [Number(name)] : [])])
    for (let page = 1, last = PAGE; last === PAGE; page++) {
      const matchObj = { name: { $in: some }, gid }
      const goods = await rowsOf({ tbname, matchObj, page, pageSize: PAGE })
      found.push(...goods)
      last = goods.length
    }
  }
  return found
}
