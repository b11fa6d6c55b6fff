/** Loads the records of a table's spreadsheet page from the server, writes them into its rows, and saves changes. */
import { toRaw } from 'vue'
import { ownerId } from '../data/owner.ts'
import { now } from '#model/clock.ts'
import type { Datar, Doc, Filter, ZsgcResult } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { call } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { setStorage as writeStorage } from '#app/kit/storage.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { ColumnHost } from '#app/common/page/column-settings.ts'
import { noEmptyRC } from '#app/common/page/page.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { request } from '#app/common/request/request.ts'
import { placeOf } from '#app/tables.ts'

/** A row of the sheet: one value for each column. */
export type Cells = any[]

export interface SheetState extends ColumnHost {
  matchObj: Filter | ''
  isLoad: 'loading' | 'more' | 'noMore'
  loadMore: boolean
  excelin: boolean
  StoCount: number
  storage?: boolean
  tbData: Doc[]
}

interface SheetGrid {
  options: { columns: Column[]; data: Cells[] }
  put(at: number, rows: Cells[], inserts: boolean): unknown
}

/** For each row: its record, and the values of its cells as the server has stored them. New rows have no entry. */
export const storedRows = new WeakMap<Cells, { record: Doc; cells: Cells }>()

const MOST_ROWS = 48

/**
 * Writes records into the sheet: below its last filled row if `count` is 0, otherwise in place of its first rows. An
 * import passes its records as `given`. Without an import they are loaded from the server.
 */
export async function setRows(
  mode: string,
  sheet: SheetState,
  given: Doc[] | '',
  grid?: SheetGrid | null,
  count?: number,
): Promise<true | Doc[]> {
  sheet.loadMore = false
  sheet.isLoad = 'loading'
  try {
    const imports = mode === 'excelin'
    if (imports) sheet.excelin = true
    const records = (imports ? false : await getdataOld(sheet, count)) || given || []
    if (!grid) {
      sheet.tbData = count ? records : [...sheet.tbData, ...records]
      return records
    }
    const { columns, data } = grid.options
    const follows = count === 0
    const loadedIds = follows && !imports ? new Set(data.map((row) => storedRows.get(row)?.record._id)) : undefined
    // new and deleted records shift the pages: a page can contain records that an earlier one has brought
    const rows = records
      .filter(({ _id }) => !loadedIds?.has(_id))
      .map((record) => (imports ? cellsOf(record, columns, 'title') : rowOf(record, columns)))
    if (rows.length) await grid.put(follows ? firstFreeRow(data) : 0, rows, follows)
    sheet.storage = false
    return true
  } finally {
    if (sheet.isLoad === 'loading') sheet.isLoad = 'more'
    sheet.loadMore = true
  }
}

export const firstFreeRow = (data: Cells[]) => data.findLastIndex(([first]) => first !== '') + 1

function cellsOf(record: Doc, columns: Column[], key: 'id' | 'title'): Cells {
  const cells = columns.map((column) => record[column[key]] ?? '')
  columns.forEach((column, x) => addCandidate(column, cells[x]))
  return cells
}

export function rowOf(record: Doc, columns: Column[]): Cells {
  const cells = cellsOf(record, columns, 'id')
  storedRows.set(cells, { record, cells: [...cells] })
  return cells
}

/**
 * A set of each column's choices. Searching the list itself for every row would be slow: it can have thousands. `own` is
 * how many choices the column had before the sheet added values of its records.
 */
const choiceSets = new WeakMap<unknown[], { own: number; count: number; values: Set<unknown> }>()

/** The choices to save for all colleagues. Leaves out values of records, which some colleagues must not see. */
export const ownChoices = ({ source }: Column) => source?.slice(0, choiceSets.get(toRaw(source))?.own)

/** Adds a value that stands in the column to its choices, so that the user can pick it in other rows. */
export function addCandidate(column: Column, value: unknown) {
  if (!['autocomplete', 'dropdown'].includes(column.type) || value === '' || typeof value === 'object') return
  const source: unknown[] = (column.source ??= [])
  let choices = choiceSets.get(source)
  if (choices?.count !== source.length)
    choices = { own: choices?.own ?? source.length, count: source.length, values: new Set(source) }
  if (!choices.values.has(value)) source.push(value)
  choices.count = source.length
  choices.values.add(value)
  choiceSets.set(source, choices)
}

/** Loads the next page, or the first `count` records. Returns false when there are none. */
export async function getdataOld(sheet: SheetState, count?: number): Promise<Doc[] | false> {
  const { fa } = sheet
  const query = { matchObj: sheet.matchObj || {}, page: count ? 1 : fa.page, pageSize: count || fa.pageSize }
  if (!(await request())) throw NOTHING_TO_TELL
  const rows = await recordsWith(fa, query).catch(() => {
    toast('加载失败！')
    throw NOTHING_TO_TELL
  })
  sheet.isLoad = rows.length < query.pageSize ? 'noMore' : 'more'
  if (!rows.length) return false
  if (count) fa.page = Math.ceil(count / fa.pageSize)
  return rows
}

/** If a record names goods, its `productId` holds the goods themselves, and not only their id. */
export async function recordsWith(fa: PageData, query: Partial<Datar>): Promise<Doc[]> {
  const referred = fa.tb_options!.columns.find(({ id }) => id === 'productId')
  const datar: Datar = {
    tbname: fa.tbname,
    M_action: 'ChaXun',
    projectObj: fa.Colr,
    ...query,
    ...(referred && {
      lookupObj: {
        from: referred.cardTbname || 'T_Product',
        localField: 'productId',
        foreignField: '_id',
        as: 'productId',
      },
    }),
  }
  const reply = await call<ZsgcResult>('ZSGC', datar)
  return reply.data?.data ?? []
}

/** Changes a stored record. Returns false when the user is not signed in. */
export async function upOldData({ fa }: SheetState, _id: string, content: Doc): Promise<ZsgcResult | false> {
  if (!(await request())) return false
  // In the staff table `up_time` is the day of hiring, which the user types. Older apps saved column settings without
  // `typed`, so the app reads it from the table's description.
  const isTyped = placeOf(fa.tbname)?.data.tb_options?.columns.find(({ id }) => id === 'up_time')?.typed
  const matchObj = { _id, [fa.mainID]: ownerFor(fa, content) }
  const contentObj = isTyped ? content : { ...content, up_time: now() }
  return call<ZsgcResult>(
    'ZSGC',
    { tbname: fa.tbname, matchObj, contentObj, M_action: 'XiuGai' },
    { isRepeatable: true },
  )
}

/** Stores new records, all or none. Returns their ids, or false when the user is not signed in. */
export async function addAll({ fa }: SheetState, records: Doc[]): Promise<string[] | false> {
  if (!(await request())) return false
  const contentObj = records.map((record) => ({ ...record, [fa.mainID]: ownerFor(fa, record) }))
  // The app repeats this request if it gets lost. Each record has a key, so that the server stores it only once.
  const reply = await call<ZsgcResult>(
    'ZSGC',
    { tbname: fa.tbname, contentObj, M_action: 'TianJia' },
    { isRepeatable: true },
  )
  return reply.data?.ids ?? []
}

function ownerFor(fa: PageData, record: Doc): string {
  const owner = record[fa.mainID] || ownerId(fa)
  if (owner) return owner
  console.error(`${fa.mainID} 为空，操作取消`)
  throw NOTHING_TO_TELL
}

const storageKey = () => da.routes.at(-1) ?? ''

/** When the page closes, the phone stores the first rows of the sheet. The app does not read them back. */
export async function setStorage(sheet: SheetState) {
  const { fa, tbData } = sheet
  const rows: Cells[] = fa.tb_options?.data ?? []
  if (!rows.length && !tbData.length) return
  const { row } = await noEmptyRC(sheet)
  const StoCount = Math.min(row + 1, MOST_ROWS)
  const { tb_options, ...page } = fa
  writeStorage(storageKey(), {
    ...deepCopy({ matchObj: sheet.matchObj, excelin: sheet.excelin, tbData }),
    fa: deepCopy({ ...page, tb_options: { ...tb_options, data: rows.slice(0, MOST_ROWS) } }),
    StoCount,
    storage: true,
    isLoad: 'loading',
  })
}
