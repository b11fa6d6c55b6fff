import type { Doc } from '#model/request.ts'
import type { ColumnItem } from '#model/table.ts'

export type Element = string | Doc

export function withOneMore(list: Element[], items?: ColumnItem[]): Element[] {
  return [...list, items ? Object.fromEntries(items.map(({ name }) => [name, ''])) : `${list.length + 1}.`]
}

export const withoutLast = (list: Element[]) => (list.length > 1 ? list.slice(0, -1) : list)

/** A list of texts counts as empty if the first one is. */
export const hasElements = (list: Element[]) => Boolean(list[0])
