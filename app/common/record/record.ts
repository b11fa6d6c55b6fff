/** Fills a record with its defaults, and compares two versions of it. */
import { toRaw } from 'vue'
import { isNumeric, toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { withArticleAsSold } from '#model/voucher.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { columnsOf } from './columns.ts'

export const isNothing = (value: unknown) => value === undefined || value === null || value === '' || value === false

const ownDefaults: Record<string, () => unknown> = {
  uid: () => da.uid,
  gid: () => da.gid,
  register_date: now,
  up_time: now,
}

/** Gives a new record or line its defaults, once: a field that the user empties later stays empty. */
export function fillDefaults(record: Doc, columns: Column[]) {
  for (const { id, defaultVal } of columns) {
    if (id === '_id' || !isNothing(record[id])) continue
    record[id] = ownDefaults[id] ? ownDefaults[id]() : deepCopy(defaultVal ?? '')
  }
  return record
}

/** Puts defaults into emptied fields that need a value, but not while the user types there. Returns whether it did. */
export function refill(record: Doc, columns: Column[], focused = '') {
  const isEmptyOrZero = (value: unknown) => isNothing(value) || (isNumeric(value) && toNumber(value) === 0)
  const emptied = columns.filter(({ id, refills }) => refills && id !== focused && isEmptyOrZero(record[id]))
  for (const { id, defaultVal } of emptied) record[id] = defaultVal
  return emptied.length > 0
}

export const emptyLine = ({ detail }: PageData) => fillDefaults({ ...detail.Col }, columnsOf(detail))

const isObjectOrList = (value: unknown): value is Doc => typeof value === 'object' && value !== null

/** Ignores the order of fields, which the database forgets. Makes no copies: attendance has thousands of days. */
function isSame(one: unknown, other: unknown): boolean {
  const [mine, theirs] = [toRaw(one), toRaw(other)]
  if (!isObjectOrList(mine) || !isObjectOrList(theirs)) return mine === theirs
  return (
    Array.isArray(mine) === Array.isArray(theirs) &&
    Object.keys(mine).every((id) => isSame(mine[id], theirs[id])) &&
    Object.keys(theirs).every((id) => theirs[id] === undefined || id in mine)
  )
}

/** Whether two values mean the same. 0 and an empty list count as an empty field. */
export const isAlike = (one: unknown, other: unknown): boolean => {
  const meansNothing = (value: unknown) => isNothing(value) || value === 0 || (Array.isArray(value) && !value.length)
  return (meansNothing(one) && meansNothing(other)) || isSame(one, other)
}

export const changes = (record: Doc, loaded: Doc): Doc =>
  Object.fromEntries(Object.entries(record).filter(([field, value]) => !isAlike(value, loaded[field])))

/** Files are an exception: the user adds them even if their column is read-only. Only a locked form refuses them. */
export const isChangeable = ({ readOnly, type }: Column) => !readOnly || type === 'file'

export interface Form {
  fa: PageData
  generated: Doc
}

/** Whether the user has typed something that he could lose. Numbers and sums that the form fills in do not count. */
export function isTyped({ fa, generated }: Form, record: Doc, before: Doc): boolean {
  const changedFields = changes(record, before)
  return columnsOf(fa)
    .filter((column) => isChangeable(column) && !column.hidden)
    .some(({ id }) => id in changedFields && changedFields[id] !== generated[id])
}

/** Replaces the id in each line's `productId` by the record that has this id, for example an article. */
export function joinLines({ quote: referredRecords = [], quote1: goods = [], ...record }: Doc): Doc {
  const find = (rows: Doc[], id: unknown) => deepCopy(rows.find((row) => row._id === id))
  for (const line of record.detail ?? []) {
    const referred = find(referredRecords, line.productId)
    if (!referred) continue
    referred.productId = find(goods, referred.productId) ?? referred.productId
    if (referred.productId === undefined) delete referred.productId
    line.productId = withArticleAsSold(referred)
  }
  return { ...record, ...(record.detail && { detail: record.detail.map(withArticleAsSold) }) }
}
