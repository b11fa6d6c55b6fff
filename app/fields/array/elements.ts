/** The elements of a list: texts, or records with a field for each of the column's items. */
import type { Doc } from '#model/request.ts'
import type { ColumnItem } from '#model/table.ts'

export type Element = string | Doc

export function withOneMore(list: Element[], items?: ColumnItem[]): Element[] {
  return [...list, items ? Object.fromEntries(items.map(({ name }) => [name, ''])) : `${list.length + 1}.`]
}

/** One element always stays. */
export const withoutLast = (list: Element[]) => (list.length > 1 ? list.slice(0, -1) : list)

/** A list with an empty first element shows nothing. */
export const hasElements = (list: Element[]) => Boolean(list[0])
