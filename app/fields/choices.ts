import type { Column, ColumnItem } from '#model/table.ts'

/** The choices of a column whose description names none. */
const defaultChoices = ['默认1', '默认2', '默认3', '默认4'].map((name, place) => ({ name, _id: String(1001 + place) }))

export const choicesOf = (column: Column): ColumnItem[] => (column.items?.length ? column.items : defaultChoices)

/** A long choice gets a row of its own, since two do not fit side by side. */
export const isLong = (name: string) => name.length > 5

export const namesOf = (choices: ColumnItem[], ids: unknown[]) =>
  choices.filter(({ _id }) => ids.some((id) => String(id) === String(_id))).map(({ name }) => name)

export function showChosen(list: HTMLElement | undefined) {
  const chosen = list?.querySelector<HTMLElement>('[aria-checked="true"]')
  if (list && chosen) list.scrollTop = chosen.offsetTop - (list.clientHeight - chosen.offsetHeight) / 2
}
