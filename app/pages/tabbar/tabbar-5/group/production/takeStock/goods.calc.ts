import { chinaTime, DAY } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { EPOCH_DAY } from '#app/common/sheet/readSheet.ts'
import { readNumber } from '#app/fields/number/numeral.ts'

/** Goods are the same when they agree in these. */
const told = { name: '名称', brand: '描述', size: '尺寸', height: '克重', unit: '单位1' }

const cell = (row: Doc, heading: string) => row[heading] || ''

export const keyOf = (goods: Doc) =>
  Object.keys(told)
    .map((field) => goods[field] || '')
    .join('-')

/** A table whose first row lacks one of these is another table. */
export const isGoodsList = ([first]: Doc[]) => Boolean(first?.['名称'] && first['尺寸'] && first['克重'])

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
  const price = cell(row, '单价')
  const values = Object.entries(told).map(([field, heading]) => [field, cell(row, heading)])
  const bookkeeping = ['images', 'files', 'sid', 'lid', 'f_ids', 'vis_d', 'a_ids', 'p_ids', 'register_ip']
  const date = chinaTime(1970, 1) + (Number(row['更新时间'] || NaN) - EPOCH_DAY) * DAY
  return {
    ...Object.fromEntries([...values, ...bookkeeping.map((field) => [field, ''])]),
    color: '',
    unitPrice: typeof price === 'string' ? readNumber(price) : price,
    isStatistics: 1,
    classify: '特种纸',
    existCount: 0,
    remark: cell(row, '备注'),
    register_date: Number.isNaN(date) ? null : Math.round(date),
    up_time: now,
    uid,
    gid,
  }
}
