import type { Column, ColumnItem } from '#model/table.ts'

/** What the user can choose in a column that a colleague has designed without naming any choices. */
const nameless = ['默认1', '默认2', '默认3', '默认4'].map((name, place) => ({ name, _id: String(1001 + place) }))

export const choicesOf = (column: Column): ColumnItem[] => (column.items?.length ? column.items : nameless)

/** Whether a choice gets a row of its own, since two of its length do not fit side by side. */
export const isLong = (name: string) => name.length > 5

/** The names of the chosen ids: a locked field shows only these. */
export const namesOf = (choices: ColumnItem[], ids: unknown[]) =>
  choices.filter(({ _id }) => ids.some((id) => String(id) === String(_id))).map(({ name }) => name)

/** Scrolls a long list so that the user sees what is chosen. */
export function showChosen(list: HTMLElement | undefined) {
  const chosen = list?.querySelector<HTMLElement>('[aria-checked="true"]')
  if (list && chosen) list.scrollTop = chosen.offsetTop - (list.clientHeight - chosen.offsetHeight) / 2
}
