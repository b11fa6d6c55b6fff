import type { Column, ColumnItem } from '#model/table.ts'

/** What columns offer that were made without choices. */
const nameless = ['默认1', '默认2', '默认3', '默认4'].map((name, place) => ({ name, _id: String(1001 + place) }))

export const choicesOf = (column: Column): ColumnItem[] => (column.items?.length ? column.items : nameless)

/** Too long to stand beside another. */
export const isLong = (name: string) => name.length > 5

/** What a locked field shows. */
export const namesOf = (choices: ColumnItem[], ids: unknown[]) =>
  choices.filter(({ _id }) => ids.some((id) => String(id) === String(_id))).map(({ name }) => name)

/** Scrolls a long list to the chosen one. */
export function showChosen(list: HTMLElement | undefined) {
  const chosen = list?.querySelector<HTMLElement>('[aria-checked="true"]')
  if (list && chosen) list.scrollTop = chosen.offsetTop - (list.clientHeight - chosen.offsetHeight) / 2
}
