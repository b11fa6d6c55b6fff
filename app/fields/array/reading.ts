import type { Column, ColumnItem } from '#model/table.ts'
import { words } from '../words.ts'
import type { Reading } from '../words.ts'

/** The fields of an element, in the order in which its form shows them. */
export function partsOf(element: any, { items = [] }: Pick<Column, 'items'>): string[] {
  if (!element || typeof element !== 'object') return [words(element)]
  return items.length ? items.map((item) => words(nameOf(element[item.name], item))) : Object.values(element).map(words)
}

const nameOf = (value: unknown, { source }: ColumnItem) =>
  source?.find(({ _id }) => String(_id) === String(value))?.name ?? value

/** A text that is only a name. Of a number or other words beside it the app could not tell which field they fill. */
const NAME = /^([^\s\d,，、;；/]+|[a-z][a-z .'-]*)$/i

/** Makes an element of a pasted name: of people, papers or skills other programs often export only the names. */
function named(text: string, { items = [] }: Column) {
  if (items[0]?.name !== 'name' || !NAME.test(text)) return undefined
  return [Object.fromEntries(items.map(({ name }, at) => [name, at ? '' : text]))]
}

export default {
  text: (value, column) =>
    [value]
      .flat()
      .map((one) => partsOf(one, column).filter(Boolean).join(' '))
      .join(', '),
  value: named,
  inFields: true,
} satisfies Reading
