/** Finds records that a sheet has not loaded yet. Sorting and searching load them page by page, printing loads all. */
import { reactive } from 'vue'
import type { Doc, Filter } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { like } from '#app/common/request/search-text.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { recordsWith, rowOf, storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { readingOf } from '#app/fields/readings.ts'
import { toast } from '#app/kit/dialogs.ts'
import { inOrder } from './order.ts'
import { ownerFilter } from './sheet.ts'
import type { Sheet } from './sheet.ts'

/** Records in one request: few enough for the user to see the progress. */
const AT_ONCE = 2000

export const loadedById = ({ grid }: Sheet) =>
  new Map(
    grid!.options.data.flatMap((row) => {
      const id = storedRows.get(row)?.record._id
      return id ? [[id as string, row] as const] : []
    }),
  )

export const isFullyLoaded = (sheet: Sheet) => !sheet.fa.optionid || (sheet.order ?? sheet).isLoad === 'noMore'

export const hasRowsBelow = (sheet: Sheet) =>
  !sheet.excelin && (sheet.searchResult ? sheet.searchResult.isLoad !== 'noMore' : !isFullyLoaded(sheet))

/** The ids of the records that meet the conditions, newest first. Each comes with its value of `field`. */
const keysOf = (sheet: Sheet, conditions: Filter, field = '_id'): Promise<Doc[]> =>
  rowsOf({
    tbname: sheet.fa.tbname,
    M_action: 'ChaXunSum',
    matchObj: { ...conditions, ...ownerFilter(sheet) },
    projectObj: { _id: 1, [field]: 1 },
    page: undefined,
    pageSize: undefined,
  })

/** All ids in the order that the user has chosen. Records that were added later come last. */
export async function allIds(sheet: Sheet): Promise<string[]> {
  const ids: string[] = (await keysOf(sheet, {})).map(({ _id }) => _id)
  if (!sheet.order) return ids
  const places = new Map(sheet.order.ids.map((id, at) => [id, at]))
  const placeOf = (id: string) => places.get(id) ?? places.size
  return ids.sort((a, b) => placeOf(a) - placeOf(b))
}

/** All ids in the order of a column. If the user has changed a value, the new one counts, even before he saves it. */
export async function idsSortedBy(sheet: Sheet, x: number, descending: boolean): Promise<string[]> {
  const column = sheet.grid!.options.columns[x]!
  const keys = await keysOf(sheet, {}, column.id)
  const rows = loadedById(sheet)
  const valueOf = (one: Doc) => (rows.has(one._id) ? rows.get(one._id)![x] : one[column.id])
  return inOrder(keys, column, valueOf, descending).map(({ _id }) => _id)
}

export async function idsWithStoredText(sheet: Sheet, text: string): Promise<string[]> {
  const conditions = sheet.grid!.options.columns.flatMap((column) => {
    const condition = column.hidden ? undefined : conditionFor(text, column)
    return condition ? [{ [column.id]: condition }] : []
  })
  return conditions.length ? (await keysOf(sheet, { $or: conditions })).map(({ _id }) => _id) : []
}

function conditionFor(text: string, column: Column) {
  const { value, find } = readingOf(column)
  return find ? find(text, column) : value && like(text)
}

/** The result lacks records that colleagues have deleted meanwhile. */
export async function fetchRows(sheet: Sheet, ids: string[]): Promise<Cells[]> {
  const matchObj = { _id: { $in: ids }, ...ownerFilter(sheet) }
  const records = await recordsWith(sheet.fa, { matchObj, page: 1, pageSize: ids.length })
  const places = new Map(ids.map((id, at) => [id, at]))
  const sorted = records.sort((a, b) => places.get(a._id)! - places.get(b._id)!)
  return sorted.map((record) => rowOf(record, sheet.grid!.options.columns))
}

/**
 * Loads those records named by `findIds` that the sheet has not loaded yet, at most `most` of them. The user sees the
 * progress, and can stop the loading. Returns undefined if he does, and after a failure.
 */
export async function fetchMissing(sheet: Sheet, findIds = allIds, most = Infinity): Promise<Cells[] | undefined> {
  if (!sheet.fa.optionid) return []
  const rows: Cells[] = []
  const progress = reactive({ done: 0, all: 0, isStopped: false })
  // a sheet that was loaded to its end shows the progress only if colleagues have added records since
  if (!isFullyLoaded(sheet)) sheet.fetching = progress
  try {
    const loadedRows = loadedById(sheet)
    const ids = (await findIds(sheet)).filter((id) => !loadedRows.has(id)).slice(0, most)
    progress.all = ids.length
    if (ids.length) sheet.fetching = progress
    for (let at = 0; at < ids.length && !progress.isStopped; at += AT_ONCE) {
      for (const row of await fetchRows(sheet, ids.slice(at, at + AT_ONCE))) rows.push(row)
      progress.done = Math.min(at + AT_ONCE, ids.length)
    }
    if (progress.isStopped) return undefined
    // the sheet itself may have loaded some of these rows meanwhile
    const rowsNow = loadedById(sheet)
    return rows.filter((row) => !rowsNow.has(storedRows.get(row)!.record._id))
  } catch {
    if (!progress.isStopped) toast('加载失败！')
    return undefined
  } finally {
    if (sheet.fetching === progress) sheet.fetching = undefined
  }
}
