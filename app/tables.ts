/** All table descriptions (`data.ts`), for app, server and tests. Only pages, and some tests, import one directly. */
import { grouped } from '#model/grouped.ts'
import { fieldsOf } from '#model/lists.ts'
import type { Doc } from '#model/request.ts'
import type { Column, TableData } from '#model/table.ts'
import { SOLD_KEY } from '#model/voucher.ts'

const files = import.meta.glob<TableData>('/app/{pages,components}/**/data.ts', { eager: true, import: 'default' })

export interface TablePlace {
  /** The directory under `app/`, without slashes at its ends: "pages/tabbar/tabbar-5/group". */
  route: string
  data: TableData
}

const byCharacter = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** Sorted, so that their order is the same on every machine. */
export const places: TablePlace[] = Object.keys(files)
  .map((file) => ({ route: file.slice('/app/'.length, -'/data.ts'.length), data: files[file]! }))
  .sort((a, b) => byCharacter(a.route, b.route))

const byRoute = new Map(places.map((place) => [place.route, place.data]))

export const tableAt = (route: string): TableData | undefined => byRoute.get(route)

/** The table of the lines that belong to the records at `route`: for deliveries, the delivered articles. */
export const lineTableAt = (route: string): TableData | undefined => byRoute.get(`${route}/detail`)

/** Several pages may describe the same table. Some write its name with stray spaces. */
const byTable = grouped(places, ({ data }) => data.tbname.trim())

export const placesOf = (tbname: string): TablePlace[] => byTable.get(tbname.trim()) ?? []

export const placeOf = (tbname: string): TablePlace | undefined => (tbname.trim() ? placesOf(tbname)[0] : undefined)

export const isFirstOfItsTable = (place: TablePlace) => place === placeOf(place.data.tbname)

/**
 * The fields that the pages of a table show. Visitors see no other fields. If the table describes people, most
 * colleagues see no other fields either.
 */
export function describedFields(tbname: string): Set<string> {
  const tables = placesOf(tbname).flatMap(({ data }) => data.tb_options ?? [])
  const columns = tables.flatMap((table) => table.columns.flatMap(fieldsOf))
  const cards = tables.flatMap(({ listMode }) => (listMode ?? []).map(({ colname }) => colname))
  // a user who sees the sum of a record may also see its unpaid part
  return new Set(['_id', 'used', SOLD_KEY, ...(columns.includes('dueAmount') ? ['rest'] : []), ...columns, ...cards])
}

/** All fields that give away a column's value: `oldAccount` is a copy of `dueAmount`, and `rest` its unpaid part. */
const fieldsTelling = (column: Column) =>
  column.id === 'dueAmount' ? [...fieldsOf(column), 'oldAccount', 'rest'] : fieldsOf(column)

/** Fields such as wages: colleagues need a right on this table, or on one of `openedBy`, to see them. */
export function closedFields(tbname: string): { fields: string[]; openedBy: readonly string[] }[] {
  const columns = allColumns(tbname).filter(({ openedBy }) => openedBy)
  return [...grouped(columns, ({ openedBy }) => openedBy!.join()).values()].map((alike) => ({
    fields: [...new Set(alike.flatMap(fieldsTelling))],
    openedBy: alike[0]!.openedBy!,
  }))
}

/** Tells for each field whether a visitor with a link to the record sees it. */
export function sharedFields(tbname: string): (field: string) => boolean {
  const places = placesOf(tbname)
  const recordsOfLines = places.flatMap((place) => ownerOfLines(place) ?? [])
  const withheld = new Set([...places, ...recordsOfLines].flatMap(({ data }) => data.hiddenFromVisitors ?? []))
  for (const { fields } of closedFields(tbname)) for (const field of fields) withheld.add(field)
  const cards = places.filter(({ data }) => data.describesPeople).flatMap(({ data }) => data.tb_options?.listMode ?? [])
  const fieldsOnCards = new Set(cards.map(({ colname }) => colname))
  return (field) => field === '_id' || (!withheld.has(field) && (!fieldsOnCards.size || fieldsOnCards.has(field)))
}

export function sharedPart(tbname: string, record: Doc): Doc {
  const isTold = sharedFields(tbname)
  return Object.fromEntries(Object.entries(record).filter(([field]) => isTold(field)))
}

const titlesWithoutPage: Record<string, string> = {
  T_config: '设置',
  T_formula: '公式',
  T_friendLog: '聊天记录',
  T_helpInfo: '帮助',
  T_print: '打印',
  Table: '列配置',
}

export const titleOf = (tbname: string): string =>
  placeOf(tbname)?.data.tb_options?.tbname ?? titlesWithoutPage[tbname] ?? tbname

const columnsByTable = new Map(
  [...byTable].map(([name, all]) => [name, all.flatMap(({ data }) => data.tb_options?.columns ?? [])]),
)

export const allColumns = (tbname: string): Column[] => columnsByTable.get(tbname.trim()) ?? []

/** The table of the records to which lines belong: for the articles of a delivery, the deliveries. */
export const ownerOfLines = (place: TablePlace): TablePlace | undefined =>
  place.route.endsWith('/detail')
    ? places.find((one) => one.route === place.route.slice(0, -'/detail'.length))
    : undefined
