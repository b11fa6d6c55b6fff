import { isNumeric, plain, round } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { timeOfDays } from '#app/common/sheet/readSheet.ts'
import { readNumber } from '#model/numeral.ts'

/** Goods are the same when they agree in these. */
const told = { name: '名称', brand: '描述', size: '尺寸', height: '克重', unit: '单位1' }

const cell = (row: Doc, heading: string) => row[heading] || ''

export const keyOf = (goods: Doc) =>
  Object.keys(told)
    .map((field) => goods[field] || '')
    .join('-')

const isFilled = (row: Doc) => Object.keys(row).length > 0

/** A table whose first row lacks one of these is another table. */
export function isGoodsList(rows: Doc[]) {
  const first = rows.find(isFilled)
  return Boolean(first?.['名称'] && first['尺寸'] && first['克重'])
}

/** Of merged cells only the first has the name: the others' rows are left out, and their user has to hear of it. */
export function tellNameless(rows: Doc[]) {
  const isNameless = (row: Doc) => isFilled(row) && !row['名称']
  const count = rows.filter(isNameless).length
  // the first row of the sheet are the headings
  return count ? `${count}行没有名称，未导入，最先是第${rows.findIndex(isNameless) + 2}行` : ''
}

/** The goods of a spreadsheet's rows that are not among those known, each of them once. */
export function newGoods(rows: Doc[], known: Doc[], stamps: { now: number; uid: string; gid: string }): Doc[] {
  const keys = new Set(known.map(keyOf))
  return rows
    .map((row) => goodsOf(row, stamps))
    .filter((goods) => {
      const key = keyOf(goods)
      if (!goods.name || keys.has(key)) return false
      keys.add(key)
      return true
    })
}

function goodsOf(row: Doc, { now, uid, gid }: { now: number; uid: string; gid: string }): Doc {
  const values = Object.entries(told).map(([field, heading]) => [field, cell(row, heading)])
  const bookkeeping = ['images', 'files', 'sid', 'lid', 'f_ids', 'vis_d', 'a_ids', 'p_ids', 'register_ip']
  const date = timeOfDays(Number(row['更新时间'] || NaN))
  return {
    ...Object.fromEntries([...values, ...bookkeeping.map((field) => [field, ''])]),
    color: '',
    unitPrice: priceOf(cell(row, '单价')),
    isStatistics: 1,
    classify: '特种纸',
    existCount: 0,
    remark: cell(row, '备注'),
    register_date: Number.isNaN(date) ? null : date,
    up_time: now,
    uid,
    gid,
  }
}

/** With four decimals at the most, as goods have it. What is no number stays as it was typed. */
function priceOf(cell: unknown) {
  const price = typeof cell === 'string' ? readNumber(cell) : cell
  if (!isNumeric(price)) return price
  return typeof price === 'string' ? plain(round(price, 4)) : round(price, 4)
}
