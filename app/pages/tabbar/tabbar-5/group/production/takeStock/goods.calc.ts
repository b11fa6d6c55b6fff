/** Reads articles from a spreadsheet: a price list of the user, or a list that this app has exported. */
import { isNumeric, plain, round } from '#model/amount.ts'
import { timeOf } from '#model/dates.ts'
import type { Doc } from '#model/request.ts'
import { timeOfDays, type Titles } from '#app/common/sheet/readSheet.ts'
import { readNumber } from '#model/typed-number.ts'

/** The headings that a file may have for each field. Files that the app has exported have the last one. */
export const titles: Titles = {
  name: ['名称'],
  brand: ['描述'],
  size: ['尺寸'],
  height: ['克重', '厚度'],
  color: ['颜色'],
  unit: ['单位1', '单位'],
  buyPrice: ['采购价'],
  unitPrice: ['单价', '销售价'],
  isStatistics: ['是否统计'],
  classify: ['分类'],
  existCount: ['存量'],
  remark: ['备注'],
  register_date: ['更新时间', '创建时间'],
}

const namesOf = (field: string) => [field, ...titles[field]!]

const cell = (row: Doc, field: string) =>
  namesOf(field)
    .map((name) => row[name])
    .find(Boolean) || ''

const hasColumn = (rows: Doc[], field: string) => rows.some((row) => namesOf(field).some((name) => name in row))

const isFilled = (row: Doc) => Object.keys(row).length > 0

export function unknownTitles(rows: Doc[]): string[] {
  const knownTitles = new Set(Object.keys(titles).flatMap(namesOf))
  return [...new Set(rows.flatMap((row) => Object.keys(row)))].filter((title) => title && !knownTitles.has(title))
}

const inListsOfPeopleToo = ['name', 'remark', 'register_date']

/** A sheet with names and phone numbers is taken for a list of people, unless it also has prices or sizes. */
export function isGoodsList(rows: Doc[]) {
  const hasGoodsColumn = Object.keys(titles).some(
    (field) => !inListsOfPeopleToo.includes(field) && hasColumn(rows, field),
  )
  const first = rows.find(isFilled)
  return Boolean(first && cell(first, 'name') && (hasGoodsColumn || !unknownTitles(rows).length))
}

/** If several rows share one merged cell for the name, only the first of them has a name. */
export const namelessWarning = (rows: Doc[]) =>
  warningOf(rows, '没有名称，未导入', (row) => isFilled(row) && !cell(row, 'name'))

export function repeatWarning(rows: Doc[], storedGoods: Doc[]) {
  const newRows = rowsOfNewGoods(rows, storedGoods)
  return warningOf(rows, '商品已有或重复，未导入', (row) => cell(row, 'name') && !newRows.has(row))
}

export function unreadStockWarning(rows: Doc[], storedGoods: Doc[]) {
  const newRows = rowsOfNewGoods(rows, storedGoods)
  const isUnread = (row: Doc) => cell(row, 'existCount') !== '' && stockOf(row) === undefined
  return warningOf(rows, '存量不是数字，按0导入', (row) => newRows.has(row) && isUnread(row))
}

function warningOf(rows: Doc[], what: string, isMeant: (row: Doc) => unknown) {
  const count = rows.filter(isMeant).length
  // `rows` begins with the second row of the sheet
  return count ? `${count}行${what}，最先是第${rows.findIndex(isMeant) + 2}行` : ''
}

function stockOf(row: Doc) {
  const stock = numberOf(cell(row, 'existCount'))
  return isNumeric(stock) ? stock : undefined
}

/** Two rows with the same values in these fields are the same article, unless the sheet has colours that differ. */
const identifyingFields = ['name', 'brand', 'size', 'height', 'unit']

export const keyOf = (goods: Doc, fields = identifyingFields) => fields.map((field) => goods[field] || '').join('-')

export const namesIn = (rows: Doc[]) => [...new Set(rows.map((row) => cell(row, 'name')).filter(Boolean))]

/** Leaves out rows without a name, and rows whose article is stored already or stands further up in the sheet. */
function rowsOfNewGoods(rows: Doc[], storedGoods: Doc[]): Set<Doc> {
  const fields = hasColumn(rows, 'color') ? [...identifyingFields, 'color'] : identifyingFields
  const keys = new Set(storedGoods.map((goods) => keyOf(goods, fields)))
  const isNew = (row: Doc) => {
    const key = keyOf(Object.fromEntries(fields.map((field) => [field, cell(row, field)])), fields)
    return !keys.has(key) && keys.add(key)
  }
  return new Set(rows.filter((row) => cell(row, 'name') && isNew(row)))
}

export function newGoods(rows: Doc[], storedGoods: Doc[], stamps: { now: number; uid: string; gid: string }): Doc[] {
  const defaults = Object.fromEntries(
    Object.entries(valuesOfMissingColumns).filter(([field]) => !hasColumn(rows, field)),
  )
  return [...rowsOfNewGoods(rows, storedGoods)].map((row) => ({ ...goodsOf(row, stamps), ...defaults }))
}

const valuesOfMissingColumns: Doc = { isStatistics: 1, classify: '特种纸', existCount: 0 }

function goodsOf(row: Doc, { now, uid, gid }: { now: number; uid: string; gid: string }): Doc {
  const values = [...identifyingFields, 'color', 'classify', 'remark'].map((field) => [field, cell(row, field)])
  const emptyFields = ['images', 'files', 'sid', 'lid', 'f_ids', 'vis_d', 'a_ids', 'p_ids', 'register_ip']
  return {
    ...Object.fromEntries([...values, ...emptyFields.map((field) => [field, ''])]),
    ...(hasColumn([row], 'buyPrice') && { buyPrice: priceOf(cell(row, 'buyPrice')) }),
    unitPrice: priceOf(cell(row, 'unitPrice')),
    isStatistics: isYes(cell(row, 'isStatistics')) ? '1' : '0',
    existCount: stockOf(row) ?? 0,
    register_date: dateOf(cell(row, 'register_date')),
    up_time: now,
    uid,
    gid,
  }
}

/** In a spreadsheet a date is a number of days, but in a file that the app has exported it is a text. */
function dateOf(cell: unknown) {
  const date = isNumeric(cell) ? timeOfDays(Number(cell)) : timeOf(cell)
  return Number.isNaN(date) ? null : date
}

const isYes = (cell: unknown) => ['1', '是'].includes(String(cell))

const numberOf = (cell: unknown) => (typeof cell === 'string' ? readNumber(cell) : cell)

function priceOf(cell: unknown) {
  const price = numberOf(cell)
  if (!isNumeric(price)) return price
  return typeof price === 'string' ? plain(round(price, 4)) : round(price, 4)
}
