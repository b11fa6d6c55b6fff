/** Merges lists that two users change at once, such as the files of a record or the contact persons of a customer. */
import type { Doc } from './request.ts'
import type { Column } from './table.ts'

export interface Versions {
  before: Doc
  mine: Doc
  theirs: Doc
}

/** `selArray`, the rights of a position, is merged table by table; `cardArray`, the lines of a voucher, line by line. */
const MERGED_ELSEWHERE = ['selArray', 'cardArray']

/** A column in which users pick several records: their names stand in one text, and their ids in a list beside it. */
const NAMES = 'selSupplierArr'

export const isList = ({ type }: Column, ...values: unknown[]) =>
  type === NAMES || (!MERGED_ELSEWHERE.includes(type) && values.some(Array.isArray))

export const fieldsOf = ({ id }: Column) => [id, `${id}_fid`, `${id}_fids`]

/** Merges the list in this field of the column. Returns undefined if the field holds no list. */
export function mergeList(column: Column, field: string, { before, mine, theirs }: Versions): unknown {
  const values = [before[field], mine[field], theirs[field]]
  if (!isList(column, ...values)) return undefined
  if (column.type !== NAMES || field !== column.id)
    return mergeAll(values.map((one) => (Array.isArray(one) ? one : [])))
  return mergeAll(values.map((names) => (names ? String(names).split(',') : []))).join()
}

const mergeAll = ([before, mine, theirs]: unknown[][]) => mergeLists(before!, mine!, theirs!)

/**
 * An element that replaces another takes over its place. The order matters: for example, only the first of a customer's
 * contact persons is printed.
 */
export function mergeLists(before: unknown[], mine: unknown[], theirs: unknown[]): unknown[] {
  const elements = new Map<string, unknown>()
  const textsOf = (list: unknown[]) =>
    list.map((one) => {
      const text = asText(one)
      elements.set(text, one)
      return text
    })
  return mergeTexts(textsOf(before), textsOf(mine), textsOf(theirs)).map((text) => elements.get(text))
}

function mergeTexts(before: string[], mine: string[], theirs: string[]): string[] {
  const [deletedByMe, deletedByThem] = [without(before, mine), without(before, theirs)]
  // when both users change [a, a] to [a], the result is [a], not []: a phone may have sent the same deletion twice
  const isDeletedOnlyByThem = finderIn(without(deletedByThem, deletedByMe))
  const added = without(without(theirs, before), without(mine, before))
  const unplaced = new Set(added)
  const replacements = new Map(before.map((text, at) => [text, theirs[at]!]))
  const placed: string[] = []
  const merged = mine.flatMap((text) => {
    if (!isDeletedOnlyByThem(text)) return text
    const other = replacements.get(text)!
    if (!unplaced.delete(other)) return []
    placed.push(other)
    return other
  })
  return [...merged, ...without(added, placed)]
}

function without(texts: string[], others: string[]) {
  const isOther = finderIn(others)
  return texts.filter((text) => !isOther(text))
}

/** A text that stands in the list twice is found twice, and then no more. */
function finderIn(texts: string[]) {
  const counts = new Map<string, number>()
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1)
  return (text: string) => {
    const count = counts.get(text) ?? 0
    counts.set(text, count - 1)
    return count > 0
  }
}

/** Elements are compared as texts. The fields are sorted, since the database does not keep their order. */
const asText = (element: unknown): string =>
  JSON.stringify(element, (_, value) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
      : value,
  ) ?? ''
