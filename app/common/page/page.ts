/** Makes a page's data from its table's description and the option with which the page was opened. */
import { cardColumn } from '#model/cards.ts'
import { emptyRecord, heads } from '#app/words/heads.ts'
import type { Column, TableData } from '#model/table.ts'
import { lineTableAt, placesOf, tableAt } from '#app/tables.ts'
import { com } from '#app/common/data/com.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import type { RouteEntry } from '#app/common/route/build.ts'
import { firstPage } from '#app/common/session/routes.ts'
import { pathToRoot } from './path-to-root.ts'
import { directoryOf } from '#app/kit/address.ts'

/** The data of a page, `fa`: what its table's description says, and defaults for the rest. */
export const pageData = (data?: TableData): PageData => ({ ...deepCopy(com), ...deepCopy(data ?? {}) }) as PageData

export const routeOf = (tbname?: string, routes = da.pageRout): RouteEntry | undefined =>
  tbname && routes ? routes.find((entry) => entry.tbname?.trim() === tbname.trim()) : undefined

export const hasPage = (directory: string, page: string) =>
  (da.pageRout || []).some(
    ({ route, pageName }) => route === directory && pageName.some((file) => file.startsWith(`${page}.`)),
  )

/** The address of the spreadsheet with the same records and fields, in the folder of `page` or in another one. */
export function sheetOf({ tbname }: PageData, page: string): string | undefined {
  const own = directoryOf(page).slice(1, -1)
  const places = [own, ...placesOf(tbname).map(({ route }) => route)]
  const place = places.find((route) => hasPage(route, 'Table') && fieldsAt(route) === fieldsAt(own))
  return place && `/${place}/Table`
}

const fieldsAt = (route: string) =>
  tableAt(route)
    ?.tb_options?.columns.map(({ id, type }) => `${id} ${type}`)
    .join()

function fillColumns(fa: PageData) {
  const { columns, listMode } = fa.tb_options!
  fa.headArr = heads(columns)
  fa.Col = emptyRecord(columns)
  for (const slot of listMode ?? []) slot.ind = fa.headArr[1].indexOf(slot.colname)
}

/** A page's mode: its first option that ends in "Id" or "id". `Edit?_id=` opens an old record, `Edit?id=` a new one. */
const modeKey = (options: Record<string, string>) => Object.keys(options).find((key) => /(Id|id)$/.test(key))

type Options = Record<string, string>

/** What each mode changes in the data of a new page. The `modes.ts` of lists and forms say how records are loaded. */
const settingsByMode: Record<string, (fa: PageData, options: Options) => void> = {
  id(fa) {
    fa.M_action = 'TianJia'
    if (fa.Col) fa.Col._id = ''
    fa.disabled = !fa.permission.add
  },
  _id: prepareEditing,
  tempId: prepareEditing,
  shareId(fa) {
    da.share = true
    fa.M_action = 'XiuGai'
  },
  supplierId(fa) {
    const slot = fa.tb_options?.listMode.find(({ colname }) => colname === 'dueAmount')
    if (slot) slot.cnColName = '未结额'
  },
}

function prepareEditing(fa: PageData, options: Options) {
  if (fa.Col) fa.Col._id = options._id
  fa.M_action = 'XiuGai'
  fa.disabled = !fa.permission.edit
}

/** Called when a page opens: fills its data in place. Returns the option that is its mode, and that option's value. */
export async function startLoading(options: Options, fa: PageData, route: string) {
  if (!da.pageRout.length) await firstPage()
  const opid = modeKey(options)
  const optionid = opid && options[opid]
  if (fa.tb_options?.columns) {
    fillColumns(fa)
    const { columns } = fa.tb_options
    getSelTbname(columns.filter(isPicker))
    const quote = await getQuote(columns)
    if (quote) fa.quote = quote
    await fillLines(fa, route)
    fa.optionid = optionid ?? ''
    fa.opid = opid ?? ''
    if (opid) settingsByMode[opid]?.(fa, options)
  }
  if (options.str) fa.str = da.byValue = options.str
  if (options.back) da.back = options.back
  if (options.sign) fa.sign = options.sign
  return { opid, optionid }
}

const shownOnLineCards = ['cardObj', 'number', 'digit', 'autocomplete', 'remark']

async function fillLines(fa: PageData, route: string) {
  const lines = lineTableAt(route.slice(1, -1))
  if (!lines) return
  const detail = pageData(lines)
  fillColumns(detail)
  const { columns } = detail.tb_options!
  detail.tb_options!.listMode = columns.flatMap((column, ind) =>
    shownOnLineCards.includes(column.type) && !column.hidden
      ? [{ project: '其它', title: '显示列标', cnColName: column.title, colname: column.id, ind, checked: true }]
      : [],
  )
  const quote = await getQuote(columns)
  if (quote) detail.quote = quote
  fa.detail = detail
}

/** Returns the page data of the table to which these columns refer, such as the goods for delivery lines. */
export async function getQuote(columns: Column[]): Promise<PageData | false> {
  const column = cardColumn(columns, 'cardObj', 'cardArray')
  const quote = column && quotedPage(column)
  if (!quote) return false
  const route = column.toCardURL!.slice(1, -1)
  quote.limit.route = pathToRoot(route)
  const deeper = cardColumn(quote.tb_options!.columns, 'cardObj')
  const second = deeper && quotedPage(deeper)
  if (second) quote.quote = second
  return quote
}

function quotedPage(column: Column): PageData | undefined {
  const entry = routeOf(column.cardTbname)
  const data = entry && tableAt(entry.route)
  if (!entry || !data?.tb_options) return undefined
  column.toCardURL = `/${entry.route}/`
  const quote = pageData(data)
  fillColumns(quote)
  return quote
}

export const pageDataOf = (cardTbname: string) => quotedPage({ id: '', title: '', type: 'cardObj', cardTbname })

const isPicker = ({ type }: Column) => type === 'selSupplier' || type === 'selSupplierArr'

/** Tells each picker column which page has the records that it offers, and which of their fields it reads. */
export function getSelTbname(pickers: Column[]) {
  for (const column of pickers) {
    const entry = routeOf(column.selTbname)
    const columns = entry && tableAt(entry.route)?.tb_options?.columns
    if (!entry || !columns?.length) continue
    column.gotoURL = `/${entry.route}/`
    column.selColName = columns[0]!.id
    column.selColNames ??= columns.map(({ id }) => id)
  }
}

/** The place of a sheet's last row in use, or of the last loaded record while the sheet shows no rows. */
export async function noEmptyRC({ fa, tbData = [] }: { fa: PageData; tbData?: unknown[] }) {
  const rows = (fa.tb_options?.data ?? []) as unknown[][]
  const used = rows.findLastIndex((row) => row.some((cell) => typeof cell === 'string' && cell.length > 0))
  return { row: Math.max(rows.length ? used : tbData.length - 1, 0) }
}
